import { own } from './call';

/** A category of goods or articles; those of goods have subcategories. */
export interface TypeRecord {
  id: number;
  typeName: string;
  imgUrl?: string | null;
  parentTypeId?: number | null;
}

/** The `propertyId` of each kind of categories. */
export const typesOf = { goods: 1, forum: 2, pointsGoods: 3 } as const;

/** The top categories of a property, or the subcategories of `id`. For goods some servers need `other`, a blank. */
export const types = own<{ propertyId?: number; other?: ' '; id?: number }, TypeRecord[]>('/type/getType');
