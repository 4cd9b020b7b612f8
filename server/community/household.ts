import * as v from 'valibot';
import {
  ACCEPTED,
  REFUSED,
  withdrawRequests,
  answerRequest,
  notify,
  notifyLater,
  hasPendingRequest,
  updateInvitations,
  noticeHtml,
} from './notice';
import type { AccountRow } from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { countWrongTry, isRateLimited } from '../base/password';
import { id, maybe, oneOf, text, unread } from '../base/shapes';
import { communities } from '../town/places';
import { roles } from '@/resources/account/account';
import { phoneHide } from '@/resources/base/checks';
import {
  addHouse,
  answerRelation,
  sendRelationRequest,
  changeRoom,
  findPerson,
  leaveHousehold,
  mayLeave,
  MAX_FAILED_SEARCHES,
  myHousehold,
  myHouses,
  myRooms,
  USER_NOT_FOUND,
  relationOf,
  tenantDetails,
  tenantsOf,
  type House,
  type Member,
  type Room,
} from '@/resources/community/household';

/** The roles that can admit others to a household, as an SQL list. */
const HOSTS = `(${roles.owner}, ${roles.landlord})`;

// A household consists of the owner or landlord of a room (the host), and of the users whom the host has admitted.
// Other users don't belong to it, even if their certification names the same room. A user can belong to several
// households. `element` is the unit, `number` that of the room, and `since` the time of joining in milliseconds.
table(`CREATE TABLE rooms (
    id INTEGER PRIMARY KEY, housingId INTEGER NOT NULL, element TEXT NOT NULL, number TEXT NOT NULL
  );
  CREATE TABLE households (
    room INTEGER NOT NULL REFERENCES rooms, account INTEGER NOT NULL REFERENCES accounts,
    role INTEGER NOT NULL, since INTEGER NOT NULL, PRIMARY KEY (room, account)
  );
  CREATE INDEX households_of ON households (account);`);

interface Place {
  /** The community's id. */
  housingId: number;
  /** The unit, such as "3-2"; it can be empty. */
  element: string;
  /** The number of the room. */
  number: string;
}

/** A room of a user's household. */
interface Home extends Place {
  /** The room's id. */
  room: number;
  /** The user's role in this household, one of `roles`. */
  role: number;
}

/** The rooms of all households that a user belongs to, the latest first. */
const allHomesOf = (account: number) =>
  rows<Home>(
    `SELECT room, role, housingId, element, number FROM households JOIN rooms ON rooms.id = room
     WHERE account = ? ORDER BY since DESC, households.rowid DESC`,
    account,
  );

/** A user and their active role (`userpower`). */
type Person = Pick<AccountRow, 'id' | 'userpower'>;

/**
 * Like `allHomesOf`, but of the homes that the user owns, only the latest counts: the people in the earlier ones may no
 * longer see the user's drops and points.
 */
const currentHomesOf = (account: number) => {
  const all = allHomesOf(account);
  const latestOwned = all.find(({ role }) => role === roles.owner);
  return all.filter((home) => home.role !== roles.owner || home === latestOwned);
};

/**
 * The home in which a user lives, if possible in the active role (`userpower`). A landlord's rented houses don't count.
 */
export function residenceOf({ id, userpower }: Person) {
  const all = allHomesOf(id).filter(({ role }) => role !== roles.landlord);
  return all.find(({ role }) => role === userpower) ?? all[0];
}

/** Whether users get this role by being admitted to a household. */
const isAdmittedRole = (role: number) => role === roles.member || role === roles.tenant;

/**
 * The home that fits the user's active role. For a member or tenant this is a home to which the user was admitted,
 * never an owned one. For all other roles it can be any home, also a house that the user lets.
 */
export function homeOf(user: Person) {
  const residence = residenceOf(user);
  if (!isAdmittedRole(user.userpower)) return residence ?? allHomesOf(user.id)[0];
  if (residence?.role !== roles.owner) return residence;
  return allHomesOf(user.id).find(({ role }) => isAdmittedRole(role));
}

const communityOf = (housingId: number) => communities.find(({ id }) => id === housingId)!;

/** The name of a room, such as "滨江花园3-2单元1102室". */
const nameOf = ({ housingId, element, number }: Place) =>
  [communityOf(housingId).housingName, element && `${element}单元`, number && `${number}室`].join('');

/** The owner or landlord of a room. */
const hostOf = (room: number) =>
  row<{ account: number }>(`SELECT account FROM households WHERE room = ? AND role IN ${HOSTS}`, room)!
    .account;

/**
 * The ids of all accounts that share the user's home, the user's own included. For a tenant these are also the landlord
 * and the other tenants. For a landlord, the tenants don't count.
 */
export function familyOf(user: Person) {
  const home = homeOf(user);
  if (!home || home.role === roles.landlord) return [user.id];
  const household = rows<{ account: number }>('SELECT account FROM households WHERE room = ?', home.room);
  return (
    household
      .map(({ account }) => account)
      // Leaves out an owner who has moved to another home.
      .filter((account) => currentHomesOf(account).some(({ room }) => room === home.room))
  );
}

/**
 * Whether the user `other` belongs to a household of `user`. The houses that `user` lets don't count: a landlord may
 * not see the single drops of tenants.
 */
export const hasInHousehold = (user: number, other: number) =>
  user === other ||
  currentHomesOf(user).some(
    ({ room, role }) => role !== roles.landlord && currentHomesOf(other).some((home) => home.room === room),
  );

/**
 * Makes a user the owner or landlord of a room. If the user has this room already, only its date is renewed. If an
 * owner names another room in the same community, this corrects the address of the home: its household stays together.
 * Empty fields keep their values.
 */
export function openHousehold(account: number, role: number, place: Place) {
  const homesInCommunity = allHomesOf(account).filter(
    (home) => home.role === role && home.housingId === place.housingId,
  );
  const sameRoom = homesInCommunity.find((home) => nameOf(home) === nameOf(place));
  const existingHome = sameRoom ?? (role === roles.owner ? homesInCommunity[0] : undefined);
  const since = Date.now();
  if (existingHome) {
    const { element, number, room } = existingHome;
    run(
      'UPDATE rooms SET element = ?, number = ? WHERE id = ?',
      place.element || element,
      place.number || number,
      room,
    );
    run('UPDATE households SET since = ? WHERE room = ? AND account = ?', since, room, account);
  } else insert('households', { room: insert('rooms', { ...place }), account, role, since });
}

/** The homes in which a user has this role. */
const homesInRole = (account: number, role: number) =>
  allHomesOf(account).filter((home) => home.role === role);

/**
 * The end of a sentence like "您已加入滨江花园3-2单元1102室": names the former homes, to which the user no longer
 * belongs. Empty if there are none.
 */
const leavingText = (formerHomes: Home[]) =>
  formerHomes.length ? `，不再属于${formerHomes.map(nameOf).join('和')}` : '';

/**
 * Adds a user to a household. A user can be a member of only one home, and a tenant of only one house. So the user
 * leaves the home in which they had the same role.
 */
export function joinHousehold(account: number, room: number, role: number) {
  const { name } = row<{ name: string }>('SELECT name FROM accounts WHERE id = ?', account)!;
  for (const formerHome of homesInRole(account, role))
    notify(hostOf(formerHome.room), 'system', noticeHtml`${name}已搬到别处${leavingText([formerHome])}。`);
  run('DELETE FROM households WHERE account = ? AND role = ?', account, role);
  insert('households', { room, account, role, since: Date.now() });
  const homes = allHomesOf(account);
  const roomIds = homes.map((home) => home.room);
  // Requests that the user has sent to other homes are withdrawn. Invitations from other homes stay, with a warning
  // that the user leaves this home by accepting one.
  withdrawRequests(account, role, roomIds);
  const joinedHome = nameOf(homes.find((home) => home.room === room)!);
  updateInvitations(account, role, roomIds, joinedHome);
}

/** The household in the user's active role: `rid` is the room's id, `usersystemBeans` are its people. */
answer(myHousehold, ({ user }) => {
  const home = homeOf(user);
  if (!home) {
    const { id, name, phone, headerimg, userpower } = user;
    return { rid: 0, element: '', room: '', usersystemBeans: [{ id, name, phone, headerimg, userpower }] };
  }
  // The owner or landlord comes first; only that record has the household's address.
  const people = rows<Member>(
    `SELECT id, name, phone, headerimg, role AS userpower FROM households JOIN accounts ON id = account
     WHERE room = ? ORDER BY role NOT IN ${HOSTS}, since`,
    home.room,
  );
  const { address, housingName } = communityOf(home.housingId);
  people[0]!.city = `${address} ${housingName}`;
  return { rid: home.room, element: home.element, room: home.number, usersystemBeans: people };
});

/** A room as the app gets it; `userId` is the owner or landlord. */
const shownRoom = ({ room, housingId, element, number }: Home): Required<Room> => ({
  id: room,
  userId: hostOf(room),
  housingId,
  element,
  room: number,
});

// `userId` is the user's own id, which the login tells as well.
answer(myRooms, v.object({ userId: id() }), ({ user }) => ({ content: allHomesOf(user.id).map(shownRoom) }));

answer(leaveHousehold, v.object({ id: id() }), ({ asked, user }) => {
  const home = allHomesOf(user.id).find(({ room }) => room === asked.id);
  if (!home) throw new Refusal('您不在这个家庭中', 404);
  if (!mayLeave(home.role)) throw new Refusal('业主和房东不能解绑自己的房屋');
  transaction(() => {
    run('DELETE FROM households WHERE room = ? AND account = ?', home.room, user.id);
    notify(hostOf(home.room), 'system', noticeHtml`${user.name}已解除绑定，不再属于${nameOf(home)}。`);
  });
});

/** The fields for a unit and a room number; only the unit can be empty. */
const roomFields = { element: text(20), room: text(20, '请输入房间号') };

/** Whether the user already has this room in the same role; the room with the id `except` doesn't count. */
const hasRoom = (account: number, role: number, { housingId, element, number }: Place, except = 0) =>
  allHomesOf(account).some(
    (home) =>
      home.role === role &&
      home.room !== except &&
      [home.housingId, home.element, home.number].join() === [housingId, element, number].join(),
  );

answer(
  changeRoom,
  v.object({
    /** The user's own id, which the login tells as well. */
    userId: id(),
    /** The room's id. */
    id: id(),
    ...roomFields,
    housingId: unread,
    housingName: unread,
    roomHost: unread,
  }),
  ({ asked, user }) => {
    const home = allHomesOf(user.id).find(({ room }) => room === asked.id);
    if (!home || hostOf(home.room) !== user.id) throw new Refusal('只有业主或房东可以修改房屋', 403);
    const { element, room: number } = asked;
    if (hasRoom(user.id, home.role, { ...home, element, number }, home.room))
      throw new Refusal('您已有这套房屋');
    run('UPDATE rooms SET element = ?, number = ? WHERE id = ?', element, number, home.room);
  },
);

answer(myHouses, v.object({ element: unread, room: unread }), ({ user }) =>
  allHomesOf(user.id)
    .filter(({ role }) => role === roles.landlord)
    // Oldest first.
    .reverse()
    .map((home): House => ({
      ...shownRoom(home),
      housingName: communityOf(home.housingId).housingName,
      roomHost: user.name,
    })),
);

answer(
  addHouse,
  v.object({ housingName: text(), ...roomFields, longitude: unread, latitude: unread }),
  ({ asked, user }) => {
    if (user.userpower !== roles.landlord) throw new Refusal('请先切换为房东');
    const community = communities.find(({ housingName }) => housingName === asked.housingName);
    if (!community) throw new Refusal('没有找到这个小区');
    const house = { housingId: community.id, element: asked.element, number: asked.room };
    if (hasRoom(user.id, roles.landlord, house)) throw new Refusal('您已有这套房屋');
    const room = insert('rooms', house);
    insert('households', { room, account: user.id, role: roles.landlord, since: Date.now() });
    // The house counts at once. Only the notice comes later, as if an office had checked the house.
    notifyLater(user.id, 'certification', noticeHtml`${nameOf(house)}已确认，可以添加租户了。`);
  },
);

/** The first house of this landlord that `matches`; refuses the request if there is none. */
function houseOf(landlord: number, matches: (home: Home) => boolean) {
  const house = allHomesOf(landlord).find((home) => home.role === roles.landlord && matches(home));
  if (!house) throw new Refusal('房屋不存在', 404);
  return house;
}

const tenantsIn = (room: number) =>
  rows<Member>(
    `SELECT id, name, phone, headerimg, role AS userpower FROM households JOIN accounts ON id = account
     WHERE room = ? AND role = ? ORDER BY since`,
    room,
    roles.tenant,
  );

/** The tenants of a house, which is found by its id; if that is missing, by its unit and room number. */
answer(tenantsOf, v.object({ id: maybe(id()), element: text(), room: text() }), ({ asked, user }) => {
  const { room, number } = houseOf(user.id, (home) =>
    asked.id ? home.room === asked.id : home.element === asked.element && home.number === asked.room,
  );
  return { room: number, rid: room, usersystemBeans: tenantsIn(room) };
});

/** A tenant's name, phone number, and number of drops into a wrong bin (`foulNum`). */
answer(tenantDetails, v.object({ id: id(), userId: id(), housingId: unread }), ({ asked, user }) => {
  const { room } = houseOf(user.id, (home) => home.room === asked.id);
  const tenant = tenantsIn(room).find(({ id }) => id === asked.userId);
  if (!tenant) throw new Refusal('租户不存在', 404);
  const wrongDrops = row<{ count: number }>(
    'SELECT count(*) AS count FROM drops WHERE account = ? AND points < 0',
    tenant.id,
  );
  return { name: tenant.name, phone: tenant.phone, foulNum: wrongDrops!.count };
});

/** Finds a certified user by phone number. Failed searches are limited, so that nobody can try out many numbers. */
answer(findPerson, v.object({ phone: text(20) }), ({ asked, user }) => {
  const rateLimitKey = `people ${user.id}`;
  if (isRateLimited(rateLimitKey, MAX_FAILED_SEARCHES))
    throw new Refusal('查找次数过多，请十分钟后再试', 429);
  const sql = 'SELECT id, name, phone FROM accounts WHERE phone = ? AND userpower > 0';
  const person = row<{ id: number; name: string; phone: string }>(sql, asked.phone);
  if (person) return person;
  countWrongTry(rateLimitKey);
  throw new Refusal(USER_NOT_FOUND);
});

/**
 * The room that the user `guest` joins. A member joins the owner's latest home. A tenant joins the house that the
 * landlord has chosen (`roomId`), or the one that the tenant's certification names.
 */
function roomToJoin(host: AccountRow, joinsAs: number, guest: number, roomId: number) {
  const role = joinsAs === roles.member ? roles.owner : roles.landlord;
  const all = allHomesOf(host.id).filter((home) => home.role === role);
  if (!all.length) throw new Refusal(role === roles.owner ? '该用户不是业主' : '该用户没有出租的房屋');
  if (role === roles.owner) return all[0]!;
  if (roomId) return houseOf(host.id, ({ room }) => room === roomId);
  // The table `roles` has the certifications.
  const certification = row<Place>(
    'SELECT housingId, element, number FROM roles WHERE account = ? AND role = ?',
    guest,
    roles.tenant,
  );
  const certifiedHome = all.find((home) => certification && nameOf(home) === nameOf(certification));
  if (certifiedHome) return certifiedHome;
  if (all.length === 1) return all[0]!;
  throw new Refusal('房东有多套房屋，请房东点“切换身份”里的“房东”，选房屋后添加您');
}

const accountById = (id: number) => row<AccountRow>('SELECT * FROM accounts WHERE id = ?', id);

// The kinds of requests (`code`).
/** Asks to join the receiver's household. */
const APPLICATION = 0;
/** Invites the receiver to the sender's household. */
const INVITATION = 1;

const requestForm = v.object({
  /** The receiver. */
  id: id(),
  code: v.pipe(id(), v.picklist([APPLICATION, INVITATION])),
  /** The role of the user who joins the household. */
  joinsAs: id(),
  /** The house for which a landlord invites a tenant. */
  roomId: maybe(id()),
});

/** Sends a request to share a household; the receiver gets it as a notice. */
answer(sendRelationRequest, requestForm, ({ asked, user }) => {
  const other = accountById(asked.id);
  if (!other?.userpower) throw new Refusal(USER_NOT_FOUND);
  if (other.id === user.id) throw new Refusal('不能对自己进行操作');
  const relation = relationOf(user.userpower, asked.code, asked.joinsAs);
  if ('refused' in relation) throw new Refusal(relation.refused);

  const { joinsAs } = relation;
  const isInvitation = asked.code === INVITATION;
  const [host, guest] = isInvitation ? [user, other] : [other, user];
  const home = roomToJoin(host, joinsAs, guest.id, asked.roomId);
  if (allHomesOf(guest.id).some(({ room }) => room === home.room))
    throw new Refusal(isInvitation ? '对方已在这个家庭中' : '您已在这个家庭中');
  if (hasPendingRequest(user.id, other.id)) throw new Refusal('已提交申请，请等待对方答复');

  const roleName = joinsAs === roles.member ? '家庭成员' : '租户';
  const guestText = isInvitation ? '您' : user.name;
  const visibleDataText =
    joinsAs === roles.member
      ? '一家人可以互相看到手机号、投放记录和积分'
      : '租户可以看到房东和其他租户的手机号、投放记录和积分，房东可以看到租户的手机号和违规次数';
  // Only an invited user reads which home accepting would end. In an application, the host must not learn where the
  // applicant lives now; the applicant reads it after joining.
  const leaving = leavingText(isInvitation ? homesInRole(guest.id, joinsAs) : []);
  notify(
    other.id,
    'binding',
    noticeHtml`<h2>${user.name}${isInvitation ? `邀请您成为${roleName}` : `申请成为您的${roleName}`}</h2>${user.phone ? `手机号${phoneHide(user.phone)}。` : ''}同意后，${guestText}就是${nameOf(home)}的${roleName}${leaving}。${visibleDataText}。`,
    { from: user.id, roomId: home.room, joinsAs },
  );
});

const FAMILY_PAGE = '/pages/owner/owner-member/owner-member';
const ROLES_PAGE = '/pages/owner/change-identity/change-identity';

/**
 * `id` is the notice with the request. `isRefuse` "0" accepts the request, "1" refuses it. `oppositeId` is the user who
 * has sent the request, whom the notice names as well.
 */
const answerForm = v.object({ id: id(), oppositeId: id(), isRefuse: oneOf(['0', '1']) });

/**
 * Answers a request. Only its receiver can do that, and only once. If both users have sent each other a request for this
 * room, `answerRequest` accepts both at once.
 */
answer(answerRelation, answerForm, ({ asked, user }) =>
  transaction(() => {
    const isAccepted = asked.isRefuse === '0';
    const state = isAccepted ? ACCEPTED : REFUSED;
    const { from, roomId, joinsAs } = answerRequest(asked.id, user.id, state);
    // An invitation comes from the host of the room. In an application, the host is the user who answers it.
    const isInvitation = hostOf(roomId) === from;
    const requestName = isInvitation ? '邀请' : '申请';
    if (!isAccepted) return notify(from, 'system', noticeHtml`${user.name}拒绝了您的${requestName}。`);

    const guest = isInvitation ? user.id : from;
    const leaving = leavingText(homesInRole(guest, joinsAs));
    joinHousehold(guest, roomId, joinsAs);
    const home = allHomesOf(guest).find(({ room }) => room === roomId)!;
    notify(from, 'system', noticeHtml`${user.name}同意了您的${requestName}。`);
    // The family page shows the household of the user's active role.
    const isActiveRole = accountById(guest)!.userpower === joinsAs;
    notify(
      guest,
      'system',
      noticeHtml`您已加入${nameOf(home)}${leaving}。` +
        (isActiveRole
          ? `<a href="${FAMILY_PAGE}">查看家庭成员</a>`
          : `<a href="${ROLES_PAGE}">切换身份后查看家庭成员</a>`),
    );
  }),
);
