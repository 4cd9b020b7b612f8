/** Names of estates and houses end so, but not those of streets: 花园路. Another one may follow: 滨江花园桂花苑. */
const called = [
  '(?:花园|家园|小区|公寓|新村|新城|山庄|别墅|大厦|广场|宿舍|家属院)+',
  '(?![东南西北中]?[路街道城里])',
].join('');
/** These are common in other words, too, and count where the door follows: 翠竹苑3号楼. */
const short = '园苑城府庭轩湾';

/** "和平路36号", "建国路88号院", "长寿路36弄"; but in "和平路3号楼" it is a house of some estate. */
const street = new RegExp(`^(?:(?!${called})\\D)*(?:路|街|(?<!街)道) ?\\d[\\d-]* ?(?:号院?(?!楼)|弄)`);
const estate = new RegExp(
  [
    `^[^\\da-z]*?${called}`,
    `^[^\\da-z${short}]*[${short}](?=[ ,，、]*[\\da-z一二三四五六七八九十东南西北])`,
  ].join('|'),
  'i',
);
const isDoor = /^[\da-h一二三四五六七八九十期号楼栋幢座单元层室房户# -]+$/i;

/**
 * Parts the place, which the map says, from the door: "3号楼2单元1102室". Too much at a door is only read twice, too
 * little leads to another one: where it isn't clear, the whole text is both.
 */
export function partDetail(detail: string) {
  const [number = ''] = street.exec(detail) ?? [];
  const [name = ''] = estate.exec(detail.slice(number.length)) ?? [];
  const place = number + name;
  const door = detail.slice(place.length).replace(/^[ ,，、]+/, '');
  const isClear = place ? /[\d楼栋幢座室]/.test(door) && !/^\d+号$/.test(door) : isDoor.test(door);
  return isClear ? { place, door } : { place: detail, door: detail };
}

/** Whether a text names the place that was chosen on the map, which says more: "滨江街道和平路18号滨江花园". */
export const isAt = (place: string, location: string) =>
  location.endsWith(place) &&
  /(^|[号弄路街道镇乡 ])$/.test(location.slice(0, location.length - place.length));
