import * as v from 'valibot';
import { answerAll } from './answer';
import { id, maybe } from './shapes';
import { types, type TypeRecord } from '@/resources/base/type';

/** A type to add, with its subtypes (`below`). */
type NewType = Pick<TypeRecord, 'typeName' | 'imgUrl'> & { below?: NewType[] };

/** The types (categories) of goods and of forum articles; `propertyId` is one of `categorySets`. */
const allTypes: (TypeRecord & { propertyId: number })[] = [];

/**
 * Adds a set of types in their order, such as those of goods; `propertyId` is one of `categorySets`. Answers the ids of
 * the types, without those of their subtypes. Ids are the same after each start: 101, 102 … for the types of set 1, and
 * 10101, 10102 … for the subtypes of 101.
 */
export function addTypes(propertyId: number, ...newTypes: (string | NewType)[]) {
  const add = (idBase: number, parent: number | null, siblings: (string | NewType)[]): number[] =>
    siblings.map((type, index) => {
      const { typeName, imgUrl = null, below = [] } = typeof type === 'string' ? { typeName: type } : type;
      const id = idBase + index + 1;
      allTypes.push({ id, typeName, imgUrl, parentTypeId: parent, propertyId });
      add(id * 100, id, below);
      return id;
    });
  return add(propertyId * 100, null, newTypes);
}

/** The ids of a type's subtypes, in their order. */
export const subtypeIds = (parent: number) =>
  allTypes.filter(({ parentTypeId }) => parentTypeId === parent).map(({ id }) => id);

export const nameOfType = (id: number) => allTypes.find((type) => type.id === id)?.typeName ?? '';

/** Answers the subtypes of the type `id`; without an `id`, the top types of a set. */
answerAll(types, v.object({ propertyId: maybe(id()), id: maybe(id()) }), ({ asked }) =>
  allTypes
    .filter(({ propertyId, parentTypeId }) =>
      asked.id ? parentTypeId === asked.id : propertyId === asked.propertyId && !parentTypeId,
    )
    .map(({ propertyId: _property, ...type }) => type),
);
