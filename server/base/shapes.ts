import * as v from 'valibot';
import { readJson } from './answer';
import { phoneReg } from '@/resources/base/checks';
import { PASSWORD_LENGTH } from '@/resources/base/password';

/**
 * The pieces by which handlers describe what they read. Values come from outside, as texts or as numbers: each
 * piece makes them what it says, and refuses in the words that it is given.
 */

const plain = v.nullable(v.union([v.string(), v.number(), v.boolean()], '填写的内容有误'), '');

/** What a call may leave out: then it is read as an empty one. */
export const maybe = <T extends v.GenericSchema>(piece: T) =>
  v.optional(piece, null as null & v.InferInput<T>);

/** What a call has to say, although nobody here reads it. */
export const unread = v.unknown();

/** A text without the spaces around it; it can be empty, unless `missing` says that it is needed. */
export const text = (most = 200, missing?: string) => {
  const any = v.pipe(
    plain,
    v.transform((said) => String(said).trim()),
    v.maxLength(most, '填写的内容过长'),
  );
  // Letters that nobody sees are none.
  return missing ? v.pipe(any, v.regex(/[^\s\p{C}]/u, missing)) : any;
};

/** One of a few words. */
export const oneOf = <const T extends string>(words: readonly T[], wrong = '填写的内容有误') =>
  v.pipe(text(), v.picklist(words, wrong));

export const phoneNumber = (wrong = '请输入正确的手机号') => v.pipe(text(20), v.check(phoneReg, wrong));

const { least, most } = PASSWORD_LENGTH;
const wrongLength = `密码长度为${least}至${most}位`;
/** A password that somebody chooses. */
export const newPassword = v.pipe(
  v.string(wrongLength),
  v.minLength(least, wrongLength),
  v.maxLength(most, wrongLength),
);

/** A number within limits; an empty one is 0. */
export const number = (wrong = '填写的数字有误', least = -1e12, most = 1e12) =>
  v.pipe(plain, v.transform(Number), v.finite(wrong), v.minValue(least, wrong), v.maxValue(most, wrong));

/** A whole number; an empty one is 0. */
export const whole = (wrong = '填写的数字有误', least = 0, most = 1e9) =>
  v.pipe(number(wrong, least, most), v.integer(wrong));

/** A record's number; 0 is nobody's, and stands for all that can't be one. */
export const id = () =>
  v.pipe(
    plain,
    v.transform(Number),
    v.transform((said) => (Number.isInteger(said) && Math.abs(said) < 1e15 ? said : 0)),
  );

const page = v.pipe(
  id(),
  v.transform((said) => Math.max(1, said)),
);
const sizeOr = (usual: number) =>
  v.pipe(
    id(),
    v.transform((size) => Math.min(Math.max(1, size || usual), 1000)),
  );

/** The page of a list; both numbers count from 1. It has `usual` rows where the caller doesn't say how many. */
export const pagesOf = (usual: number) => ({ page, size: maybe(sizeOr(usual)) });
export const paging = pagesOf(10);
/** The same for calls that always say how many. */
export const sizedPaging = { page, size: sizeOr(10) };

/** An uploaded file. */
export const file = v.instance(File, '请选择图片');

/** A list; forms carry it as its JSON text or with commas between, and a single number stands for a list of one. */
export const list = <T extends v.GenericSchema>(of: T, most = 100) =>
  v.pipe(
    v.unknown(),
    v.transform((said): unknown[] => {
      const read = typeof said === 'string' ? (readJson(said) ?? readJson(`[${said}]`)) : said;
      return Array.isArray(read) ? read : typeof read === 'number' ? [read] : [];
    }),
    v.maxLength(most, '填写的内容过长'),
    v.array(of),
  );
