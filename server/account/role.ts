import { accountByPhone, demo, onJoin, shown, type AccountRow } from '../base/accounts';
import { insert, row, run, table, transaction } from '../base/database';
import { checkCode } from './account';
import { Bare, own, Refusal, type Call } from '../base/own';
import { communities } from '../town/places';
import { keepPicture } from '../base/uploads';
import { phoneReg } from '@/core/utils';
import { areas, roleForms } from '@/resources/account/role';

// A person holds any number of roles and acts in one, the account's `userpower`. A household is who belongs to
// a room: an owner or landlord, and whoever they let in. Saying that one lives there isn't enough.
table(
  `CREATE TABLE roles (
    account INTEGER NOT NULL, role INTEGER NOT NULL, name TEXT NOT NULL, idNumber TEXT NOT NULL,
    phone TEXT NOT NULL, street TEXT, housingName TEXT, address TEXT, longitude REAL, latitude REAL,
    element TEXT, room TEXT, PRIMARY KEY (account, role)
  );
  CREATE TABLE rooms (
    id INTEGER PRIMARY KEY, housingName TEXT NOT NULL, address TEXT NOT NULL, longitude REAL, latitude REAL,
    element TEXT NOT NULL, room TEXT NOT NULL
  );
  CREATE TABLE households (
    room INTEGER NOT NULL, account INTEGER NOT NULL, role INTEGER NOT NULL, PRIMARY KEY (room, account)
  );`,
  () => {
    const me = accountByPhone(demo.resident)!;
    const home = homeOf({ ...communities[0], element: '3-2', room: '1102' });
    takeRole(me, roleForms.owner, { ...me, idNumber: '110101199003070021' }, home);
  },
);

onJoin((from, into) => {
  for (const name of ['roles', 'households']) {
    run(`UPDATE OR IGNORE ${name} SET account = ? WHERE account = ?`, into, from);
    run(`DELETE FROM ${name} WHERE account = ?`, from);
  }
  run(
    `UPDATE accounts SET userpower = (SELECT userpower FROM accounts WHERE id = ?)
    WHERE id = ? AND userpower = 0`,
    from,
    into,
  );
});

const text = (typed: unknown) => String(typed ?? '').trim();

/** "3-1" stays, "3-" becomes "3", and "-" nothing. */
const joined = (halves: unknown) => text(halves).split('-').map(text).filter(Boolean).join('-');

function homeOf(body: Call['body']) {
  const housingName = text(body.housingName);
  if (!housingName) throw new Refusal('请输入小区');
  const [longitude, latitude] = [Number(body.longitude), Number(body.latitude)];
  const [element, room] = [joined(body.element), joined(body.room)];
  return { housingName, address: text(body.address), longitude, latitude, element, room };
}
type HomePlace = ReturnType<typeof homeOf>;

/** The role is the person's from now on, and the one they act in. */
function takeRole(
  me: AccountRow,
  role: number,
  { name, idNumber, phone }: { name: string; idNumber: string; phone: string },
  place?: HomePlace | { street: string },
) {
  run('DELETE FROM roles WHERE account = ? AND role = ?', me.id, role);
  insert('roles', { account: me.id, role, name, idNumber, phone, ...place });
  run('UPDATE accounts SET userpower = ? WHERE id = ?', role, me.id);
  if (role === roleForms.owner) openHousehold(me, place as HomePlace);
}

function openHousehold(me: AccountRow, home: HomePlace) {
  const mine = row(
    `SELECT 1 FROM rooms JOIN households ON households.room = id AND account = ? AND role = ?
    WHERE housingName = ? AND address = ? AND element = ? AND rooms.room = ?`,
    ...[me.id, roleForms.owner, home.housingName, home.address, home.element, home.room],
  );
  if (mine) return;
  insert('households', { room: insert('rooms', home), account: me.id, role: roleForms.owner });
}

function certify(me: AccountRow, body: Call['body'], role: number, place?: HomePlace | { street: string }) {
  const [name, idNumber, phone] = [text(body.userName), text(body.identity).toUpperCase(), text(body.phone)];
  if (!name) throw new Refusal('请输入姓名');
  if (!/^\d{17}[\dX]$/.test(idNumber)) throw new Refusal('请输入正确的身份证号');
  if (!phoneReg(phone)) throw new Refusal('请输入正确的手机号');
  checkCode(phone, body.code);
  transaction(() => takeRole(me, role, { name, idNumber, phone }, place));
}

own('/attestation/insert', ({ me, body }) => {
  const role = Number(body.status);
  if (![2, 3, 4, 5].includes(role)) throw new Refusal('请选择身份');
  // A landlord names the rooms later, one by one.
  certify(me, body, role, role === roleForms.loadlord ? undefined : homeOf(body));
});

function certifyWorker(path: string, role: number) {
  own(path, ({ me, body }) => {
    const street = text(body.street);
    if (!areas.includes(street)) throw new Refusal('请选择负责区域');
    certify(me, body, role, { street });
  });
}
certifyWorker('/attestation/maintenance', roleForms.repairman);
certifyWorker('/attestation/clean', roleForms.cleaner);

own('/attestation/switchover', ({ me, body }) => {
  const role = Number(body.status);
  if (!row('SELECT 1 FROM roles WHERE account = ? AND role = ?', me.id, role)) return { userpower: 0 };
  run('UPDATE accounts SET userpower = ? WHERE id = ?', role, me.id);
  return { userpower: role, id: me.id };
});

own('/attestation/personal', ({ me }) => {
  const sql = 'SELECT idNumber AS identity, element, room FROM roles WHERE account = ? AND role = ?';
  return { ...shown(me), ...row<object>(sql, me.id, me.userpower) };
});

own('/attestation/updatepersonal', ({ me, body }) => {
  const name = text(body.name);
  if (!name || name.length > 20) throw new Refusal('昵称为1至20个字');
  run('UPDATE accounts SET name = ? WHERE id = ?', name, me.id);
});

own('/wx/upload', async ({ me, body }) => {
  const headerimg = await keepPicture(body.file);
  run('UPDATE accounts SET headerimg = ? WHERE id = ?', headerimg, me.id);
  return new Bare(shown({ ...me, headerimg }));
});
