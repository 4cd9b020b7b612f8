import { own } from '../base/call';
import { identities, roles } from '../account/account';

/** Somebody of a household. The owner or landlord comes first; `city` stands in their record alone. */
export interface Member {
  id: number;
  name: string;
  phone: string;
  username?: string;
  headerimg: string | null;
  /** What they are in this household. */
  userpower?: number;
  /** Where the household lives. */
  city?: string;
}

export interface Household {
  /** The room's id. */
  rid?: number;
  /** Unit and room; empty for somebody who belongs nowhere. */
  element: string;
  room: string;
  usersystemBeans?: (Member | null)[] | null;
}

/** Who belongs there; some servers leave places empty, or put a record of nobody there. */
export const peopleOf = ({ usersystemBeans }: Pick<Household, 'usersystemBeans'>) =>
  (usersystemBeans ?? []).filter((one): one is Member => Boolean(one?.id));

/** A room of which somebody is the owner or landlord, or in which they live. */
export interface Room {
  id: number;
  /** Always the owner's or landlord's. */
  userId: number;
  housingId?: number;
  element: string;
  room: string;
}

/**
 * The id of the room in which a household lives, among those that somebody is told. One host can have several. It is 0
 * where none is theirs: then the server knows it alone.
 */
export function roomBehind({ element, room }: Household, host: Member['id'] | undefined, rooms: Room[]) {
  const ofHost = rooms.filter(({ userId }) => userId === host);
  const same = ofHost.find((one) => one.element === element && one.room === room);
  return (same ?? ofHost.at(-1))?.id ?? 0;
}

/** A landlord's house. */
export interface House extends Room {
  housingId: number;
  housingName: string;
  roomHost: string;
}

export interface UnitGroup {
  element: string;
  houses: House[];
}

const wholeNumber = (text: string) => /^(0|[1-9]\d{0,8})$/.test(text);

/** A community's houses by unit: numbered units in their order, then the others as they came. */
export function byUnit(houses: House[]): UnitGroup[] {
  const groups = new Map<string, House[]>();
  for (const house of houses) groups.set(house.element, [...(groups.get(house.element) ?? []), house]);
  const units = [...groups.keys()];
  const numbered = units.filter(wholeNumber).sort((one, other) => Number(one) - Number(other));
  return [...numbered, ...units.filter((unit) => !wholeNumber(unit))].map((element) => ({
    element,
    houses: groups.get(element)!,
  }));
}

/** 1 takes the other one into the sender's household, 0 asks to enter theirs. */
export type RelationCode = 0 | 1;

/** Who is shown the members of their household from their own page; `role` is the one they act in. */
export const maySeeMembers = (role: number) => role === roles.owner || role === roles.tenant;

/** Owners and landlords can't leave what is theirs; `role` is what somebody is in the household. */
export const mayLeave = (role: number) => role !== roles.owner && role !== roles.landlord;

/** How a relation begins: who may ask whom, acting in which role, and what both are once it is agreed. */
export interface Relation {
  code: RelationCode;
  /** What the person asked has to be; anybody certified without it. */
  whom?: number;
  /** What the one who joins becomes in the household. */
  joinsAs: number;
}

const relations: Record<number, Relation> = {
  [roles.owner]: { code: 1, joinsAs: roles.member },
  [roles.landlord]: { code: 1, joinsAs: roles.tenant },
  [roles.member]: { code: 0, whom: roles.owner, joinsAs: roles.member },
  [roles.tenant]: { code: 0, whom: roles.landlord, joinsAs: roles.tenant },
};

const nameOf = (role: number) => identities[role as keyof typeof identities] ?? identities[0];

/**
 * The request that somebody in this role can send, if it is the one that they mean; a refusal in words when it isn't.
 * Another phone may have changed the role.
 */
export function relationOf(userpower: number, code: number, joinsAs: number): Relation | { refused: string } {
  const relation = relations[userpower];
  if (relation?.code === code && relation.joinsAs === joinsAs) return relation;
  return { refused: `您现在是${nameOf(userpower)}，不能${code ? '邀请' : '申请成为'}${nameOf(joinsAs)}` };
}

/** The household of the caller, in the role they act in. */
export const myHousehold = own<void, Household>('/attestation/member', { sends: 'form' });

export const myRooms = own<{ userId: number | string }, { content: Room[] }>('/room', {
  method: 'GET',
  bare: true,
});

/** The caller leaves the household of this room. */
export const leaveHousehold = own<{ id: number }>('/room', { method: 'DELETE', sends: 'form' });

/** Corrects unit and room of the room with this id. The new values stand in the address, too: some servers read them there. */
export const changeRoom = own<House>('/room?userId=:userId+&id=:id+&element=:element+&room=:room+', {
  method: 'PUT',
});

/** The room that is a house: a landlord's houses can be numbered otherwise than the rooms. */
export function roomOf(house: House, rooms: Room[]) {
  const alike = rooms.filter(({ element, room }) => element === house.element && room === house.room);
  return alike.find(({ id }) => id === house.id) ?? alike.at(-1);
}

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

/** Who rents a house. With `id` it is that very house: two communities can both have a room 101 in unit 1. */
export const tenantsOf = own<
  { room: string; element: string; id?: string },
  { room: string; rid: number } & Pick<Household, 'usersystemBeans'>
>('/attestation/lessee', { sends: 'form' });

/** A tenant, and how often they dropped something wrongly. */
export const tenantDetails = own<
  { id: string; housingId: string; userId: string },
  { name: string; phone: string; foulNum: number }
>('/rubbisnum/roomnum');

export interface FoundPerson {
  id: number;
  name: string;
  phone: string;
}

/** Who was found, or why nobody was. */
export type SearchResult = FoundPerson | { reason: string };

/** What the look-up says of somebody who can't be asked. */
export const NOBODY = '该用户没认证或无此用户';

/**
 * So many look-ups that find nobody, and there is none for a while: numbers can't be tried through for their names. People
 * try one again until the other is certified.
 */
export const MOST_NOBODIES = 20;

/** Finds somebody certified by their phone. */
export const findPerson = own<{ phone: string }, FoundPerson>('/attestation/aesphone', {
  sends: 'form',
  changes: false,
});

/**
 * Asks for a relation, in which one of the two becomes a member or a tenant. A landlord names the house; a tenant who
 * asks is given the fitting one.
 */
export const askRelation = own<{ id: number; code: RelationCode; joinsAs: number; roomId?: string }>(
  '/attestation/binding',
);

/** Answers a request: "0" agrees, "1" refuses. `id` is the notice's. */
export const answerRelation = own<{ oppositeId: number; isRefuse: '0' | '1'; id: number }>(
  '/attestation/isrefuse',
);
