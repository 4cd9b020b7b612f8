import { own } from './call';

/** A kind of goods or articles; kinds of goods have others below them. */
export interface TypeRecord {
  id: number;
  typeName: string;
  imgUrl?: string | null;
  parentTypeId?: number | null;
}

/** Whose kinds they are. */
export const typesOf = { goods: 1, forum: 2, pointsGoods: 3 } as const;

/** The first kinds of a property, or with an `id` those below that one. Some servers want a blank with those of goods. */
export const types = own<{ propertyId?: number; other?: ' '; id?: number }, TypeRecord[]>('/type/getType');
