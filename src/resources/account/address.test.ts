/*
 * Checks that joining and splitting an address undo each other.
 */
import { expect, test } from 'vitest';
import { splitAddress, joinAddress } from './address';

test('place and door are joined in one text, and split again', () => {
  // The place loses its inner space, so the first one left marks the door.
  const detailed = joinAddress('滨江大道 37号', ' 3号楼 2单元1102室 ');
  expect(detailed).toBe('滨江大道37号 3号楼 2单元1102室');
  expect(splitAddress(detailed)).toEqual({ place: '滨江大道37号', door: '3号楼 2单元1102室' });
  expect(splitAddress('滨江大道37号')).toEqual({ place: '滨江大道37号' });
});
