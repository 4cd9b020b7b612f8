// Finds the door in an address, such as "3号楼2单元1102室" in "和平路18号滨江花园3号楼2单元1102室". Addresses that were chosen
// on the map only need the door, as the map names the rest.

/**
 * The endings of names of estates and buildings, one or several: 滨江花园小区. If the letter of a street or a bridge
 * follows, it is no estate: 花园路.
 */
const estateEndings = [
  '(?:花园|家园|小区|公寓|新村|新城|山庄|别墅|大厦|广场|宿舍|家属院)+',
  '(?![东南西北中]?[路街道城里桥])',
].join('');
/** Endings that are common in other words, too: they only count if the door follows, as in 翠竹苑3号楼 and 世纪城东区. */
const shortEndings = '园苑城府庭轩湾';
/** The digits and letters of door numbers. */
const digits = '\\da-z一二三四五六七八九十';

/**
 * A street with a number: "和平路36号", "建国路88号院", "长寿路36弄". In "和平路3号楼" the number is that of a building in an
 * estate. A 街道 is a district, and no street. A street after the name of an estate lies inside the estate, and
 * belongs to the door: 金街3号 in "万达广场金街3号1102".
 */
const street = new RegExp(`^(?:(?!${estateEndings})\\D)*(?:路|街|(?<!街)道) ?\\d[\\d-]* ?(?:号院?(?!楼)|弄)`);
/** An estate at the start of a text. */
const estate = new RegExp(
  [
    // "滨江花园"
    `^[^\\da-z]*?${estateEndings}`,
    // A short ending, with the door after it: "翠竹苑" in "翠竹苑3号楼".
    `^[^\\da-z${shortEndings}]*[${shortEndings}](?=[ ,，、]*(?:[${digits}]|[东南西北][区${digits}]))`,
    // The same before a direction, as in 翠竹苑北楼. Without 园, 城 and 府, which are also part of street names: 皇城北里.
    `^[^\\da-z${shortEndings}]*[苑庭轩湾](?=[ ,，、]*[东南西北])`,
  ].join('|'),
  'i',
);
/** A text that is nothing but a door. The only letters in it are those of buildings, A to H. */
const doorPattern = /^[\da-h一二三四五六七八九十东南西北期号楼栋幢座单元层室房户# -]+$/i;
/** "放门口", "谢谢": no address. */
const isNote = (text: string) => /^(请|麻烦)?(放|不要|谢谢)\D*$/.test(text);

/**
 * Splits an address into the place, which the map knows, and the door: "3号楼2单元1102室". If the border isn't clear, both
 * are the whole text: a courier still finds a door with too much text, but not one with too little.
 */
export function splitDetail(detail: string) {
  if (isNote(detail)) return { place: '', door: '' };
  const [streetPart = ''] = street.exec(detail) ?? [];
  const [estatePart = ''] = estate.exec(detail.slice(streetPart.length)) ?? [];
  const place = streetPart + estatePart;
  const door = detail.slice(place.length).replace(/^[ ,，、()（）]+/, '');
  // After a place, "36号" may still be the number of the street.
  const isClear = place ? /[\d楼栋幢座室]/.test(door) && !/^\d+号$/.test(door) : doorPattern.test(door);
  return isClear ? { place, door } : { place: detail, door: detail };
}

/**
 * Whether a place in a text is the one chosen on the map (`location`). Street and estate have to be the same; one that
 * the text lacks doesn't count.
 */
export function isSamePlace(place: string, location: string) {
  // Leave out a district at the start, such as 滨江街道: the other text may lack it.
  const [textPlace, mapPlace] = [place, location].map((text) =>
    text.replace(/ /g, '').replace(/^[^路街]{2,4}(街道|镇|乡)/, ''),
  );
  const [textStreet = ''] = street.exec(textPlace!) ?? [];
  const textEstate = textPlace!.slice(textStreet.length);
  const [mapStreet = ''] = street.exec(mapPlace!) ?? [];
  const mapEstate = mapPlace!.slice(mapStreet.length);
  return (!textStreet || textStreet === mapStreet) && (!textEstate || textEstate === mapEstate);
}
