import { own } from './call';

/** A category of goods or articles; those of goods have subcategories. */
export interface TypeRecord {
  id: number;
  typeName: string;
  imgUrl?: string | null;
  parentTypeId?: number | null;
}

/** The three sets of categories, by the number that the server calls `propertyId`. */
export const categorySets = { goods: 1, forum: 2, pointsGoods: 3 } as const;

/**
 * The top categories of a set (`propertyId`, see above), or the subcategories of the category `id`. For goods some
 * servers need the field `other`, which is always a blank.
 */
export const types = own<{ propertyId?: number; other?: ' '; id?: number }, TypeRecord[]>('/type/getType');
