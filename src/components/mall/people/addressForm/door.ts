/** Names of estates and houses end so, but not those of streets and bridges: 花园路. Another one may follow: 滨江花园桂花苑. */
const called = [
  '(?:花园|家园|小区|公寓|新村|新城|山庄|别墅|大厦|广场|宿舍|家属院)+',
  '(?![东南西北中]?[路街道城里桥])',
].join('');
/** These are common in other words, too, and count where the door follows: 翠竹苑3号楼, 世纪城东区. */
const short = '园苑城府庭轩湾';
const number = '\\da-z一二三四五六七八九十';

/** "和平路36号", "建国路88号院", "长寿路36弄"; but in "和平路3号楼" it is a house of some estate. */
const street = new RegExp(`^(?:(?!${called})\\D)*(?:路|街|(?<!街)道) ?\\d[\\d-]* ?(?:号院?(?!楼)|弄)`);
const estate = new RegExp(
  [
    `^[^\\da-z]*?${called}`,
    `^[^\\da-z${short}]*[${short}](?=[ ,，、]*(?:[${number}]|[东南西北][区${number}]))`,
    // The other three stand in names of streets: 皇城北里.
    `^[^\\da-z${short}]*[苑庭轩湾](?=[ ,，、]*[东南西北])`,
  ].join('|'),
  'i',
);
const isDoor = /^[\da-h一二三四五六七八九十东南西北期号楼栋幢座单元层室房户# -]+$/i;
/** "放门口", "谢谢": no address. */
const isNote = (text: string) => /^(请|麻烦)?(放|不要|谢谢)\D*$/.test(text);

/**
 * Parts the place, which the map says, from the door: "3号楼2单元1102室". Too much at a door is only read twice, too
 * little leads to another one: where it isn't clear, the whole text is both.
 */
export function partDetail(detail: string) {
  if (isNote(detail)) return { place: '', door: '' };
  const [number = ''] = street.exec(detail) ?? [];
  const [name = ''] = estate.exec(detail.slice(number.length)) ?? [];
  const place = number + name;
  const door = detail.slice(place.length).replace(/^[ ,，、()（）]+/, '');
  const isClear = place ? /[\d楼栋幢座室]/.test(door) && !/^\d+号$/.test(door) : isDoor.test(door);
  return isClear ? { place, door } : { place: detail, door: detail };
}

/** Whether the place that was chosen on the map is the one that a text names, by its street, its estate or both. */
export function isAt(place: string, location: string) {
  const [named, there] = [place, location].map((text) =>
    text.replace(/ /g, '').replace(/^[^路街]{2,4}(街道|镇|乡)/, ''),
  );
  const [number = ''] = street.exec(named!) ?? [];
  const name = named!.slice(number.length);
  const [houses = ''] = street.exec(there!) ?? [];
  const estateThere = there!.slice(houses.length);
  return (!number || number === houses) && (!name || name === estateThere);
}
