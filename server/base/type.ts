import * as v from 'valibot';
import { answerAll } from './answer';
import { id } from './shapes';
import { types, type TypeRecord } from '@/resources/base/type';

const trees = new Map<number, TypeRecord[]>();

/** The kinds of a property, in their order; answers their ids, which stay the same from start to start. */
export function nameTypes(property: number, ...names: string[]) {
  const kinds = names.map((typeName, index) => ({ id: property * 100 + index + 1, typeName }));
  trees.set(property, kinds);
  return kinds.map(({ id }) => id);
}

answerAll(types, v.object({ propertyId: id() }), ({ asked }) => trees.get(asked.propertyId) ?? []);
