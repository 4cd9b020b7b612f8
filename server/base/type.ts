import * as v from 'valibot';
import { answerAll } from './answer';
import { id, maybe } from './shapes';
import { types, type TypeRecord } from '@/resources/base/type';

type NewType = Pick<TypeRecord, 'typeName' | 'imgUrl'> & { below?: NewType[] };

/** The types of goods and of forum articles; a type can have subtypes. */
const allTypes: (TypeRecord & { propertyId: number })[] = [];

/**
 * Adds the types of one area in their order, such as those of goods; `propertyId` is the area's id in `typesOf`.
 * Answers the types' ids, which are the same after each start: 101, 102 …, and 10101, 10102 … for the subtypes of 101.
 */
export function addTypes(propertyId: number, ...newTypes: (string | NewType)[]) {
  const add = (base: number, parent: number | null, added: (string | NewType)[]): number[] =>
    added.map((type, index) => {
      const { typeName, imgUrl = null, below = [] } = typeof type === 'string' ? { typeName: type } : type;
      const id = base + index + 1;
      allTypes.push({ id, typeName, imgUrl, parentTypeId: parent, propertyId });
      add(id * 100, id, below);
      return id;
    });
  return add(propertyId * 100, null, newTypes);
}

/** The ids of a type's subtypes, in their order. */
export const typesBelow = (parent: number) =>
  allTypes.filter(({ parentTypeId }) => parentTypeId === parent).map(({ id }) => id);

export const nameOfType = (id: number) => allTypes.find((type) => type.id === id)?.typeName ?? '';

answerAll(types, v.object({ propertyId: maybe(id()), id: maybe(id()) }), ({ asked }) =>
  allTypes
    .filter(({ propertyId, parentTypeId }) =>
      asked.id ? parentTypeId === asked.id : propertyId === asked.propertyId && !parentTypeId,
    )
    .map(({ propertyId: _property, ...type }) => type),
);
