import * as v from 'valibot';
import { answerAll } from './answer';
import { id, maybe } from './shapes';
import { types, type TypeRecord } from '@/resources/base/type';

type Named = Pick<TypeRecord, 'typeName' | 'imgUrl'> & { below?: Named[] };

const all: (TypeRecord & { propertyId: number })[] = [];

/** The kinds of a property, in their order; answers their ids, which stay the same from start to start. */
export function nameTypes(propertyId: number, ...kinds: (string | Named)[]) {
  const add = (first: number, parent: number | null, some: (string | Named)[]): number[] =>
    some.map((kind, index) => {
      const { typeName, imgUrl = null, below = [] } = typeof kind === 'string' ? { typeName: kind } : kind;
      const id = first + index + 1;
      all.push({ id, typeName, imgUrl, parentTypeId: parent, propertyId });
      add(id * 100, id, below);
      return id;
    });
  return add(propertyId * 100, null, kinds);
}

/** The ids of the kinds below one, in their order. */
export const typesBelow = (parent: number) =>
  all.filter(({ parentTypeId }) => parentTypeId === parent).map(({ id }) => id);

export const nameOfType = (id: number) => all.find((type) => type.id === id)?.typeName ?? '';

answerAll(types, v.object({ propertyId: maybe(id()), id: maybe(id()) }), ({ asked }) =>
  all
    .filter(({ propertyId, parentTypeId }) =>
      asked.id ? parentTypeId === asked.id : propertyId === asked.propertyId && !parentTypeId,
    )
    .map(({ propertyId: _whose, ...type }) => type),
);
