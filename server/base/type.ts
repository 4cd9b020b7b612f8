import * as v from 'valibot';
import { answerAll } from './answer';
import { id, maybe } from './shapes';
import { types, type TypeRecord } from '@/resources/base/type';

type NewType = Pick<TypeRecord, 'typeName' | 'imgUrl'> & { below?: NewType[] };

/** The types of goods and of forum articles; a type can have subtypes. */
const allTypes: (TypeRecord & { propertyId: number })[] = [];

/**
 * Adds the types of a property, such as the goods' (`typesOf`), in their order. Answers their ids, which are the same
 * after each start.
 */
export function addTypes(propertyId: number, ...kinds: (string | NewType)[]) {
  const add = (first: number, parent: number | null, some: (string | NewType)[]): number[] =>
    some.map((kind, index) => {
      const { typeName, imgUrl = null, below = [] } = typeof kind === 'string' ? { typeName: kind } : kind;
      const id = first + index + 1;
      allTypes.push({ id, typeName, imgUrl, parentTypeId: parent, propertyId });
      add(id * 100, id, below);
      return id;
    });
  return add(propertyId * 100, null, kinds);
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
