/*
 * Pins down how a one-line address is divided into a place and a door, and when a place counts as
 * the rider's destination. The first three tables cover the split: a clear border, no clear
 * border, and a door alone. The rest compare a place with a full address.
 */
import { expect, test } from 'vitest';
import { isAt, partDetail } from './door';

// Only the door is compared here. In 和平路36弄3号1102室 the street part ends at 弄, so 3号 stays with the
// door.
test.each([
  // A street's number is the map's to say, that of a house isn't.
  ['和平路36弄滨江花园3号1102室', '3号1102室'],
  ['和平路36弄3号1102室', '3号1102室'],
  ['和平路36号1102室', '1102室'],
  ['学院路 37 号 3 栋 501', '3 栋 501'],
  ['建国路88号院3号楼1102', '3号楼1102'],
  ['莫干山路1418-8号3栋501', '3栋501'],
  ['龙溪街道新南路5号附8号', '附8号'],
  ['花园路39号院3号楼1102', '3号楼1102'],
  // So is the name of an estate, or of a house in which people work.
  ['滨江花园3号1102', '3号1102'],
  ['滨江花园，3号楼1102室', '3号楼1102室'],
  ['和平路36号滨江花园3号楼2单元1102室', '3号楼2单元1102室'],
  ['沿江大道1号滨江花园 3号楼2单元1102室', '3号楼2单元1102室'],
  ['和平路滨江花园三号楼二单元1102室', '三号楼二单元1102室'],
  ['文三路138号东方大厦B座1201室', 'B座1201室'],
  ['文三路138号东方大厦3楼309室', '3楼309室'],
  ['翠竹苑 3-2-1102', '3-2-1102'],
  ['桃园小区3号楼201', '3号楼201'],
  ['世纪城市花园3号楼201', '3号楼201'],
  ['花园路小区3号楼201', '3号楼201'],
  // What else leads to the house stays at the door.
  ['滨江花园二期3号楼1102室', '二期3号楼1102室'],
  ['滨江花园东区3号楼1102室', '东区3号楼1102室'],
  ['滨江花园桂花苑3号楼1102室', '桂花苑3号楼1102室'],
  ['滨江花园南12栋301', '南12栋301'],
  ['滨江花园3#楼2单元1102室', '3#楼2单元1102室'],
  ['滨江花园A3-1102', 'A3-1102'],
  ['天通苑西三区12号楼301', '西三区12号楼301'],
  ['新村三巷5号402房', '三巷5号402房'],
  ['万达广场金街3号1102', '金街3号1102'],
  ['文三路138号瑞鑫3幢1201室', '瑞鑫3幢1201室'],
  ['万科金色家园三期12幢2单元501室', '三期12幢2单元501室'],
])('the door in %s', (detail, door) => expect(partDetail(detail).door).toBe(door));

// Here 和平路3号楼 numbers a building, not the street, so nothing is cut off.
test.each([
  '和平路36号',
  '滨江花园3号',
  '和平路36号滨江花园',
  '滨江花园北门菜鸟驿站',
  '龙井村口老槐树旁',
  '漕溪北路18号 Tower B',
  '和平路3号楼1102室',
  '滨江街道3号1102室',
  '柳巷5号1102室',
  '石牌村东街3巷5号402房',
  '曹杨三村15号201室',
  '阳光城桂苑3栋201',
  'SOHO现代城A座1201',
])('%s stays whole, as a place and at the door', (detail) =>
  expect(partDetail(detail)).toEqual({ place: detail, door: detail }),
);

test.each(['3号楼2单元1102室', 'B座1201', '3-2-1102'])('%s names no place', (door) =>
  expect(partDetail(door)).toEqual({ place: '', door }),
);

// Matching a fragment isn't enough: 江花园 is only the tail of the estate's name, and 和平路18号 lacks
// the estate. The district may be left out.
test.each([
  ['滨江花园', true],
  ['和平路18号滨江花园', true],
  ['滨江街道和平路18号滨江花园', true],
  ['和平路18号', false],
  ['江花园', false],
  ['翠竹苑', false],
  ['和平路36号滨江花园', false],
])('%s is where the rider goes: %s', (place, isThere) =>
  expect(isAt(place, '滨江街道和平路18号滨江花园')).toBe(isThere),
);

// 滨江花园 is contained in 滨江花园二期, so a plain substring test would wrongly accept it.
test('the first part of an estate is another place than its second', () =>
  expect(isAt('滨江花园', '和平路18号滨江花园二期')).toBe(false));
