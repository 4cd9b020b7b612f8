import surnameList from '@/data/surnames.txt?raw';
import { countyAt, isNameless, type Region } from '@/resources/base/region';

// Reads names, phone numbers and addresses in texts that people paste, such as "张三 13800138000 杭州西湖区文三路1号".

/** The parts of an address in a pasted text; unknown ones are missing. */
export interface Recognised {
  name?: string;
  mobile?: string;
  /** From the province down, as far as it is known. */
  regions: Region[];
  detail: string;
}

const surnames = surnameList.trim().split(/\s+/);
/** Whether a word is a place. Some begin with a surname, like a name: 黄龙花园, 和平里. */
const isPlace = (text: string) =>
  /.{2}[省市区县州镇乡村街道路巷弄号栋幢楼层室座元期园苑城里厦府庭院湾居寓庄校店站场]$|\d/.test(text);
/** Letters that tell a place or a note from a long name, as in 龙井村口老槐树旁 and 放在门卫处. */
const placeLetters = /[省市区县镇乡村街道路巷弄号栋幢楼层室厦园苑场店站旁边口门柜处]/;
const isName = (text: string) =>
  !isPlace(text) &&
  surnames.some(
    (surname) => text.startsWith(surname) && /^\p{Script=Han}{1,2}$/u.test(text.slice(surname.length)),
  );

/** Placeholders for the phone number, for the regions, and for a label such as "收货人", which a name follows. */
const [PHONE, REGIONS, NAME_LABEL] = ['☎', '§', '¶'];

/** Matches labels of fields: at the start of a word, or before a colon or the phone number. */
const label = (words: string) =>
  new RegExp(`(?:(?<![^\\s,;])(?:${words})|(?:${words})(?=\\s*[:${PHONE}]))\\s*:?`, 'g');
const person = '(?:收货|收件|联系)人';
const nameLabel = label(`${person}(?:姓名)?|姓名`);
const otherLabel = label(
  [
    `${person}?(?:手机|电话|地址)|手机(?:号码?)?|联系(?:电话|方式)|电话(?:号码)?`,
    '(?:所在)?(?:地区|区域)|详细地址|地址|邮编|邮政编码',
  ].join('|'),
);

const mobile = /(?<!\d)(?:(?:\+|00)?86[-\s]?)?(1[3-9]\d)[-\s]?(\d{4})[-\s]?(\d{4})(?!\d)/;
const landline = /(?<!\d)\(?(010|02\d|0[3-9]\d\d)\)?[-\s]?(\d{7,8})(?:(?:-|转)(\d{3,4}))?(?!\d)/;

/** The rest of a street's name after that of a town: 南京东路 isn't in 南京. */
const street = /^[东南西北中]?[一二三四五]?(路|街|大道|大街|巷|弄|村|镇|乡|桥|站)/;

/**
 * The number of letters of a region's name at a position of the text, in full or as people shorten it; 0 if the name
 * isn't there.
 */
function regionNameLength(region: Region, line: string, start: number, province?: Region): number {
  const { name } = region;
  if (line.startsWith(name, start)) return name.length;
  // Beijing is a province without a city: its name may stand for both, as in "北京市北京市朝阳区".
  if (province && isNameless(region)) return regionNameLength(province, line, start);
  if (name[0] !== line[start]) return 0;
  // Most names lose their ending: 杭州 for 杭州市.
  let length = name.replace(/(新区|地区|[省市区县盟])$/, '').length;
  // Those of autonomous regions lose the middle as well: 广西 for 广西壮族自治区, 延边州 for 延边朝鲜族自治州.
  if (name.includes('自治')) {
    // Count the letters that agree, and then an ending such as 州. (If all agree, the function has returned above.)
    length = [...name].findIndex((letter, index) => letter !== line[start + index]);
    if (/[州县旗]/.test(line[start + length] ?? '')) return length > 1 ? length + 1 : 0;
  }
  const isShortName = length > 1 && line.startsWith(name.slice(0, length), start);
  return isShortName && !street.test(line.slice(start + length)) ? length : 0;
}

/** Regions that were read in a text, and the part of the text that names them: from the index `at` to `end`. */
interface Reading {
  regions: Region[];
  at: number;
  end: number;
  /** The number of letters and of region names read so far. */
  letters: number;
  names: number;
}

/**
 * All ways to continue a reading with the regions of the next level (`candidates`). People leave out any level: so each
 * region is also tried without its name.
 */
function* readings(line: string, from: Reading, candidates: Region[]): Generator<Reading> {
  for (const region of candidates) {
    const regions = [...from.regions, region];
    // Counties, the third level, have no children.
    const children = regions.length < 3 ? region.children! : [];
    // A space may separate two names.
    const start = from.names && line[from.end] === ' ' ? from.end + 1 : from.end;
    const province = regions.length === 2 ? regions[0] : undefined;
    const length = regionNameLength(region, line, start, province);
    if (length) {
      const { at, letters, names } = from;
      const read = { regions, at, end: start + length, letters: letters + length, names: names + 1 };
      // A single short name may mean something else: 中山小区.
      if (names || length === region.name.length || line[read.end] === ' ') yield read;
      // The names of lower regions may follow.
      yield* readings(line, read, children);
    }
    // The text may leave out this region's name, and only name lower ones.
    yield* readings(line, { ...from, regions }, children);
  }
}

/** The regions in which all readings agree: 朝阳区 alone lies in two cities, and could mean either. */
const sharedRegions = ([first, ...others]: Region[][]) =>
  first!.filter((region, level) => others.every((regions) => regions[level] === region));

/**
 * Finds the regions with which an address begins: at the start of a word, or right after 中国 or a person's name, which
 * has two to four letters.
 */
function findRegions(line: string, tree: Region[]) {
  const starts = [...line.matchAll(/(?<!\S)\S/g)].flatMap(({ index }) => [
    index,
    ...[2, 3, 4].map((length) => index + length).filter((at) => mayPrecedeRegions(line.slice(index, at))),
  ]);
  const found = starts.flatMap((at) => [
    ...readings(line, { regions: [], at, end: at, letters: 0, names: 0 }, tree),
  ]);
  // The best readings are those that explain the most letters. If several do, only the regions that they share are
  // certain.
  const mostLetters = Math.max(...found.map(({ letters }) => letters));
  const best = found.find(({ letters }) => letters === mostLetters);
  if (!best) return;
  const fromSameStart = found.filter(({ at }) => at === best.at);
  const certain = sharedRegions(
    fromSameStart.filter(({ letters }) => letters === mostLetters).map(({ regions }) => regions),
  );
  // Names below the last certain region stay in the text.
  return fromSameStart
    .filter(({ regions }) => regions.at(-1) === certain.at(-1))
    .sort((one, other) => other.letters - one.letters)[0];
}
const mayPrecedeRegions = (text: string) => text === '中国' || isName(text);

/**
 * Splits an address into its three regions, from the province to the county, and the rest. If the address doesn't begin
 * with all three, the regions are found by `county`, the official code that the map has answered.
 */
export function readPlace(address: string, tree: Region[], county: number | string = 0) {
  const found = findRegions(address, tree);
  const read = found?.at === 0 ? found : undefined;
  const regions = read?.regions.length === 3 ? read.regions : countyAt(tree, county);
  return { regions, rest: read && regions.length ? address.slice(read.end).trim() : address };
}

/**
 * A space between two words, unless both are in Latin letters: "Lily Chen" is one name. `(?<!\S)` is the start of a
 * word, `(?!\S)` its end.
 */
const blank = / (?<!(?<!\S)[a-z.'-]+ (?=[a-z.'-]+(?!\S)))/i;

/**
 * The index of the word that is most likely the name, or -1. A name follows a label, is beside the phone number, or
 * begins with a surname.
 */
function findName(words: string[]) {
  // How likely each word is the name:
  // 4: it follows a label.
  // 3: it begins with a surname, and is beside the phone number.
  // 2: it begins with a surname, and is the first or the last word.
  // 1: it may be a name without a known surname, and is beside the phone number.
  // 0: it isn't the name.
  const scores = words.map((word, index): number => {
    // Numbers and placeholders.
    if (/[\d☎§¶]/.test(word)) return 0;
    if (words[index - 1] === NAME_LABEL) return 4;
    if (isPlace(word)) return 0;
    const mayBeName =
      /^(\p{Script=Han}{2,3}|\p{Script=Han}+·\p{Script=Han}+|[a-z.' -]+)$/iu.test(word) ||
      (/^\p{Script=Han}{4,10}$/u.test(word) && !placeLetters.test(word));
    const besidePhone = [words[index - 1], words[index + 1]].includes(PHONE);
    const isFirstOrLast = index === 0 || index === words.length - 1;
    if (isName(word)) return besidePhone ? 3 : isFirstOrLast ? 2 : 0;
    return besidePhone && mayBeName ? 1 : 0;
  });
  const bestScore = Math.max(...scores);
  return bestScore > 0 ? scores.indexOf(bestScore) : -1;
}

/** Splits a pasted text, such as a message with an address, into the fields of the form. */
export function recognise(pasted: string, tree: Region[]): Recognised {
  // Wide digits and signs become plain ones; "【收货人】" is a label like others.
  let line = pasted
    .normalize('NFKC')
    .replace(/[【】[\]]/g, ' ')
    .replace(/[•・]/g, '·');
  // The number as it was pasted, and its groups of digits, without a country code.
  const [phone = '', ...parts] = mobile.exec(line) ?? landline.exec(line) ?? [];
  if (phone) line = line.replace(phone, ` ${PHONE} `);
  line = line
    .replace(otherLabel, ' ')
    .replace(nameLabel, ` ${NAME_LABEL} `)
    .replace(/[\s,;。|]+/g, ' ')
    // The postcode, and "张三(收)".
    .replace(/(?<!\S)\d{6}(?!\S)|(?<=\S)\(?收\)?(?!\S)/g, '')
    .trim();

  const found = findRegions(line, tree);
  if (found) {
    const before = line.slice(0, found.at).replace(/中国$/, '');
    // No space follows the placeholder: a word right after the regions belongs to the address, and isn't the name.
    line = `${before} ${REGIONS}${line.slice(found.end)}`;
  }
  const words = line.split(blank).filter(Boolean);
  let nameIndex = findName(words);
  if (nameIndex < 0) {
    // The name may follow the door without a space, before the phone number: "2幢301室张三 138…".
    const beforePhone = words.indexOf(PHONE) - 1;
    const [, door, name] =
      /^(.*[\d号室楼栋幢座层])(\p{Script=Han}{2,4})$/u.exec(words[beforePhone] ?? '') ?? [];
    if (name && isName(name)) {
      words.splice(beforePhone, 1, door!, name);
      nameIndex = beforePhone + 1;
    }
  }
  const [name] = nameIndex < 0 ? [] : words.splice(nameIndex, 1);
  const detail = words.join(' ').replace(/[☎§¶]/g, '').replace(/ +/g, ' ').trim();
  // Only landline numbers have hyphens, between area code, number and extension.
  const separator = mobile.test(phone) ? '' : '-';
  return {
    name,
    regions: found?.regions ?? [],
    detail,
    mobile: phone ? parts.filter(Boolean).join(separator) : undefined,
  };
}
