import * as v from 'valibot';
import { checkCode } from './account';
import {
  accountByPhone,
  demo,
  onAccountsMerged,
  withoutPassword,
  type AccountRow,
} from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { insert, row, run, table, transaction } from '../base/database';
import { file, id, oneOf, phoneNumber, text, unread } from '../base/shapes';
import { savePicture } from '../base/upload';
import { openHousehold, residenceOf } from '../community/household';
import { notifyLater } from '../community/notice';
import { communities } from '../town/places';
import { identities, NAME_LENGTH, roles, type Role } from '@/resources/account/account';
import { idNumberReg } from '@/resources/base/checks';
import { partsOfTown } from '@/resources/base/operator';
import {
  switchToRole,
  certifyCleaner,
  certifyRepairman,
  certifyResident,
  myProfile,
  rename,
  uploadAvatar,
} from '@/resources/account/role';

// The roles that users are certified for. A user can have several; the account's `userpower` is the active one. A
// resident has a home: the id of the community, unit (`element`) and room (`number`). Repairmen and cleaners have a
// district, `street`.
table(
  `CREATE TABLE roles (
    account INTEGER NOT NULL REFERENCES accounts, role INTEGER NOT NULL, name TEXT NOT NULL, idNumber TEXT NOT NULL,
    phone TEXT NOT NULL, street TEXT, housingId INTEGER, element TEXT, number TEXT, PRIMARY KEY (account, role)
  );`,
  () => {
    const resident = accountByPhone(demo.resident)!;
    const home = { housingId: communities[0]!.id, element: '3-2', number: '1102' };
    assignRole(resident, roles.owner, { ...resident, idNumber: '110101199003070021' }, home);
  },
);

// After a merge, an account without an active role gets that of the other one.
onAccountsMerged((from, into) =>
  run(
    `UPDATE accounts SET userpower = (SELECT userpower FROM accounts WHERE id = ?)
    WHERE id = ? AND userpower = 0`,
    from,
    into,
  ),
);

/** The data of a certification. */
interface Person {
  name: string;
  idNumber: string;
  phone: string;
}

interface Home {
  /** The community's id. */
  housingId: number;
  /** The unit. */
  element: string;
  /** The room. */
  number: string;
}

/** Gives a user a role, and makes it the active one. `place` is a resident's home, or a worker's district. */
export function assignRole(
  user: Pick<AccountRow, 'id'>,
  role: Role,
  person: Person,
  place?: Home | { street: string },
) {
  const { name, idNumber, phone } = person;
  run('DELETE FROM roles WHERE account = ? AND role = ?', user.id, role);
  insert('roles', { account: user.id, role, name, idNumber, phone, ...place });
  run('UPDATE accounts SET userpower = ? WHERE id = ?', role, user.id);
  // Only an owner gets a household by a certification. Members and tenants have to be admitted to one.
  if (role === roles.owner) openHousehold(user.id, role, place as Home);
}

/** The fields that all forms for a certification have: `identity` is the ID-card number, `code` was sent by SMS. */
const personFields = {
  userName: text(20, '请输入姓名'),
  identity: v.pipe(text(18), v.toUpperCase(), v.check(idNumberReg, '请输入正确的身份证号')),
  phone: phoneNumber(),
  code: text(10),
};
type Application = { userName: string; identity: string; phone: string; code: string };

/**
 * Certifies a user for a role at once: the simulated back office accepts every application. Only the notice comes after
 * the time that an office would take.
 */
function certify(user: AccountRow, asked: Application, role: Role, place?: Home | { street: string }) {
  const { userName: name, identity: idNumber, phone, code } = asked;
  checkCode(phone, code);
  transaction(() => {
    assignRole(user, role, { name, idNumber, phone }, place);
    notifyLater(user.id, 'certification', `您的${identities[role]}认证已通过。`);
  });
}

/**
 * A unit or a room number as the form sends it: two parts joined by "-", either of which can be missing. "3-" is read
 * as "3", and "-" as "".
 */
const unitOrRoom = v.pipe(
  text(21),
  v.transform((typed) =>
    typed
      .split('-')
      .map((part) => part.trim())
      .filter(Boolean)
      .join('-'),
  ),
);

const residentForm = v.object({
  ...personFields,
  /** The wanted role, one of `roles`. */
  status: id(),
  housingName: text(),
  element: unitOrRoom,
  room: unitOrRoom,
  longitude: unread,
  latitude: unread,
});

answer(certifyResident, residentForm, ({ asked, user }) => {
  const role = asked.status as Role;
  const residentRoles: Role[] = [roles.owner, roles.member, roles.landlord, roles.tenant];
  if (!residentRoles.includes(role)) throw new Refusal('请选择身份');
  // A landlord names the rooms later, one by one.
  if (role === roles.landlord) return certify(user, asked, role);
  const community = communities.find(({ housingName }) => housingName === asked.housingName);
  if (!community) throw new Refusal('请输入小区');
  certify(user, asked, role, { housingId: community.id, element: asked.element, number: asked.room });
});

const workerForm = v.object({
  ...personFields,
  street: oneOf(partsOfTown, '请选择负责区域'),
  status: unread,
});
answer(certifyRepairman, workerForm, ({ asked, user }) =>
  certify(user, asked, roles.repairman, { street: asked.street }),
);
answer(certifyCleaner, workerForm, ({ asked, user }) =>
  certify(user, asked, roles.cleaner, { street: asked.street }),
);

/**
 * Switches the user's active role to `status`; `userpower` 0 in the answer means that the user doesn't have this role.
 */
answer(switchToRole, v.object({ status: id() }), ({ asked: { status }, user }) => {
  // A user who was admitted to a household can act as its member or tenant without a certification.
  if (
    !row('SELECT 1 FROM roles WHERE account = ? AND role = ?', user.id, status) &&
    !row('SELECT 1 FROM households WHERE account = ? AND role = ?', user.id, status)
  )
    return { userpower: 0, id: user.id };
  run('UPDATE accounts SET userpower = ? WHERE id = ?', status, user.id);
  return { userpower: status, id: user.id };
});

answer(myProfile, ({ user }) => {
  const home = residenceOf(user);
  const sql =
    'SELECT idNumber AS identity, element, number AS room FROM roles WHERE account = ? AND role = ?';
  return {
    ...withoutPassword(user),
    ...row<object>(sql, user.id, user.userpower),
    // The household's record is more up to date than the certification.
    ...(home?.role === user.userpower && { element: home.element, room: home.number }),
    housingId: home?.housingId,
  };
});

answer(rename, v.object({ name: text(NAME_LENGTH, `昵称为1至${NAME_LENGTH}个字`) }), ({ asked, user }) =>
  run('UPDATE accounts SET name = ? WHERE id = ?', asked.name, user.id),
);

answer(uploadAvatar, v.object({ file }), async ({ asked, user }) => {
  const headerimg = await savePicture(asked.file);
  run('UPDATE accounts SET headerimg = ? WHERE id = ?', headerimg, user.id);
  return withoutPassword({ ...user, headerimg });
});
