import { own } from '../base/call';
import { identities, roles } from '../account/account';

/** A member of a household. The owner or landlord comes first; only that record has a `city`. */
export interface Member {
  id: number;
  name: string;
  phone: string;
  username?: string;
  headerimg: string | null;
  /** The member's role in this household, one of `roles`. */
  userpower?: number;
  /** The city of the household. */
  city?: string;
}

export interface Household {
  /** The room's id. */
  rid?: number;
  /** Unit and room; empty for a user without a home. */
  element: string;
  room: string;
  usersystemBeans?: (Member | null)[] | null;
}

/** The household's members. Some servers have empty entries between them, or records without an id. */
export const membersOf = ({ usersystemBeans }: Pick<Household, 'usersystemBeans'>) =>
  (usersystemBeans ?? []).filter((one): one is Member => Boolean(one?.id));

/** A room that a user owns, lets or lives in. */
export interface Room {
  id: number;
  /** The id of the owner or landlord. */
  userId: number;
  /** The community's id. */
  housingId?: number;
  /** The unit, and the room's number in it. */
  element: string;
  room: string;
}

/**
 * The id of a household's room, found among the `rooms` that the user may see: the room of the owner or landlord
 * (`host`) with the same unit and number, or else the host's last one in the list. The id is 0 if none of the
 * rooms belongs to the host.
 */
export function householdRoomId({ element, room }: Household, host: Member['id'] | undefined, rooms: Room[]) {
  const hostRooms = rooms.filter(({ userId }) => userId === host);
  const sameRoom = hostRooms.find((one) => one.element === element && one.room === room);
  return (sameRoom ?? hostRooms.at(-1))?.id ?? 0;
}

/** A landlord's house. */
export interface House extends Room {
  housingId: number;
  /** The community's name. */
  housingName: string;
  /** The landlord's name. */
  roomHost: string;
}

/** The houses in one unit (`element`). */
export interface UnitGroup {
  element: string;
  houses: House[];
}

const isWholeNumber = (text: string) => /^(0|[1-9]\d{0,8})$/.test(text);

/** Groups a community's houses by unit: numbered units in ascending order, then the others in the order of the list. */
export function byUnit(houses: House[]): UnitGroup[] {
  const groups = new Map<string, House[]>();
  for (const house of houses) groups.set(house.element, [...(groups.get(house.element) ?? []), house]);
  const units = [...groups.keys()];
  const numbered = units.filter(isWholeNumber).sort((one, other) => Number(one) - Number(other));
  return [...numbered, ...units.filter((unit) => !isWholeNumber(unit))].map((element) => ({
    element,
    houses: groups.get(element)!,
  }));
}

/** 1 invites another user into the sender's household, 0 asks to join the other user's. */
export type RelationCode = 0 | 1;

/**
 * Whether the tab "我的" opens the list of the people in the household: only for owners and tenants. Users with the role
 * `member` reach that list through the page to switch roles (`change-identity`). Landlords have a list of their houses
 * instead.
 */
export const maySeeMembers = (role: number) => role === roles.owner || role === roles.tenant;

/** Whether a member with this role can leave the household: owners and landlords can't. */
export const mayLeave = (role: number) => role !== roles.owner && role !== roles.landlord;

/** A request between two users about sharing a household: the kind of request, and the roles of both. */
export interface Relation {
  code: RelationCode;
  /** The role that the receiver must have; without it any certified user may receive the request. */
  whom?: number;
  /** The role that the joining user gets in the household. */
  joinsAs: number;
}

/** The request that a user can send, by their role: owners and landlords invite, members and tenants ask. */
const relations: Record<number, Relation> = {
  [roles.owner]: { code: 1, joinsAs: roles.member },
  [roles.landlord]: { code: 1, joinsAs: roles.tenant },
  [roles.member]: { code: 0, whom: roles.owner, joinsAs: roles.member },
  [roles.tenant]: { code: 0, whom: roles.landlord, joinsAs: roles.tenant },
};

const nameOf = (role: number) => identities[role as keyof typeof identities] ?? identities[0];

/**
 * The request that a user with the role `userpower` can send. If it isn't the one that the app has sent, a message
 * explains why it is refused: the role may have been changed on another phone.
 */
export function relationOf(userpower: number, code: number, joinsAs: number): Relation | { refused: string } {
  const relation = relations[userpower];
  if (relation?.code === code && relation.joinsAs === joinsAs) return relation;
  return { refused: `您现在是${nameOf(userpower)}，不能${code ? '邀请' : '申请成为'}${nameOf(joinsAs)}` };
}

/** The household of the user, in their current role. */
export const myHousehold = own<void, Household>('/attestation/member', { sends: 'form' });

/** The rooms that the user may see; `userId` is the user's own id. */
export const myRooms = own<{ userId: number | string }, { content: Room[] }>('/room', {
  method: 'GET',
  bare: true,
});

/** Leaves the household of the room with this id. */
export const leaveHousehold = own<{ id: number }>('/room', { method: 'DELETE', sends: 'form' });

/**
 * Corrects unit and room of the room with this id. Some servers read the new values from the URL: a "+" sends a value
 * both there and in the body.
 */
export const changeRoom = own<House>('/room?userId=:userId+&id=:id+&element=:element+&room=:room+', {
  method: 'PUT',
});

/**
 * The `Room` of a landlord's `House`: the server has both records of each home, and their ids can differ. If several
 * rooms have the unit and number of the house, this is the one with the house's id, or else the last.
 */
export function roomOf(house: House, rooms: Room[]) {
  const sameName = rooms.filter(({ element, room }) => element === house.element && room === house.room);
  return sameName.find(({ id }) => id === house.id) ?? sameName.at(-1);
}

/** The houses of a landlord, in all units: the values sent are always empty. */
export const myHouses = own<{ element: string; room: string }, House[]>('/attestation/building');

export const addHouse = own<{
  longitude: number;
  latitude: number;
  housingName: string;
  element: string;
  room: string;
}>('/attestation/creatorbuilding', {
  once: true,
  about: ({ housingName, element, room }) => [housingName, element, room],
});

/** The tenants of a house. `id` identifies it, as two communities can both have a room 101 in unit 1. */
export const tenantsOf = own<
  { room: string; element: string; id?: string },
  { room: string; rid: number } & Pick<Household, 'usersystemBeans'>
>('/attestation/lessee', { sends: 'form' });

/** The tenant `userId` of the house `id`, and the number of the tenant's drops into a wrong bin (`foulNum`). */
export const tenantDetails = own<
  { id: string; housingId: string; userId: string },
  { name: string; phone: string; foulNum: number }
>('/rubbisnum/roomnum');

export interface FoundPerson {
  id: number;
  name: string;
  phone: string;
}

/** The user found, or the reason why none was. */
export type SearchResult = FoundPerson | { reason: string };

/** The server's message if there is no such user, or the user isn't certified. */
export const USER_NOT_FOUND = '该用户没认证或无此用户';

/**
 * After this many searches without a result, searching is blocked for a while, so that phone numbers can't be tried one
 * after the other. The limit leaves room for users who repeat a search until their relative is certified.
 */
export const MAX_FAILED_SEARCHES = 20;

/** Finds a certified user by phone number. */
export const findPerson = own<{ phone: string }, FoundPerson>('/attestation/aesphone', {
  sends: 'form',
  changes: false,
});

/**
 * Sends the user `id` a request to share a household. A landlord tells the house in `roomId`; for a user who asks to
 * become a tenant the server finds the house.
 */
export const sendRelationRequest = own<{ id: number; code: RelationCode; joinsAs: number; roomId?: string }>(
  '/attestation/binding',
);

/**
 * Answers a request: "0" accepts, "1" refuses. `id` is the id of the notice that brought the request, and `oppositeId`
 * that of the user who has sent it.
 */
export const answerRelation = own<{ oppositeId: number; isRefuse: '0' | '1'; id: number }>(
  '/attestation/isrefuse',
);
