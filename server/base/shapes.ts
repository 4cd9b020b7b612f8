import * as v from 'valibot';
import { readJson } from './answer';
import { phoneReg } from '@/resources/base/checks';
import { PASSWORD_LENGTH } from '@/resources/base/password';

/**
 * Schemas for the parameters of requests, which come as texts or as numbers. Each schema converts a value to its type,
 * and refuses an invalid one with the given message.
 */

const primitive = v.nullable(v.union([v.string(), v.number(), v.boolean()], '填写的内容有误'), '');

/** An optional parameter; a missing one is read as empty. */
export const maybe = <T extends v.GenericSchema>(piece: T) =>
  v.optional(piece, null as null & v.InferInput<T>);

/** A required parameter that the local servers don't use. */
export const unread = v.unknown();

/** A text, trimmed. It can be empty, unless `missing` is given: the message for an empty one. */
export const text = (most = 200, missing?: string) => {
  const any = v.pipe(
    primitive,
    // Direction marks in a name would reverse the text behind it.
    v.transform((value) =>
      String(value)
        .replace(/[\u202A-\u202E\u2066-\u2069]/g, '')
        .trim(),
    ),
    v.maxLength(most, '填写的内容过长'),
  );
  // Invisible characters alone count as empty.
  return missing ? v.pipe(any, v.regex(/[^\s\p{C}]/u, missing)) : any;
};

/** One of the given words. */
export const oneOf = <const T extends string>(words: readonly T[], wrong = '填写的内容有误') =>
  v.pipe(text(), v.picklist(words, wrong));

export const phoneNumber = (wrong = '请输入正确的手机号') => v.pipe(text(20), v.check(phoneReg, wrong));

const { least, most } = PASSWORD_LENGTH;
const wrongLength = `密码长度为${least}至${most}位`;
/** A new password that a user chooses. */
export const newPassword = v.pipe(
  v.string(wrongLength),
  v.minLength(least, wrongLength),
  v.maxLength(most, wrongLength),
);

/** A number within limits; an empty one is 0. */
export const number = (wrong = '填写的数字有误', least = -1e12, most = 1e12) =>
  v.pipe(primitive, v.transform(Number), v.finite(wrong), v.minValue(least, wrong), v.maxValue(most, wrong));

/** A whole number; an empty one is 0. */
export const whole = (wrong = '填写的数字有误', least = 0, most = 1e9) =>
  v.pipe(number(wrong, least, most), v.integer(wrong));

/** The id of a record. Anything that can't be an id is read as 0, which no record has. */
export const id = () =>
  v.pipe(
    primitive,
    v.transform(Number),
    v.transform((value) => (Number.isInteger(value) && Math.abs(value) < 1e15 ? value : 0)),
  );

const page = v.pipe(
  id(),
  v.transform((value) => Math.max(1, value)),
);
const sizeOr = (usual: number) =>
  v.pipe(
    id(),
    v.transform((size) => Math.min(Math.max(1, size || usual), 1000)),
  );

/** Number and size of a list's page, both at least 1; the size is `usual` if the request names none. */
export const pagesOf = (usual: number) => ({ page, size: maybe(sizeOr(usual)) });
export const paging = pagesOf(10);
/** For calls that always send the size. */
export const sizedPaging = { page, size: sizeOr(10) };

/** An uploaded file. */
export const file = v.instance(File, '请选择图片');

/** A list, sent as an array, as JSON text, as a text with commas, or as a single number. */
export const list = <T extends v.GenericSchema>(of: T, most = 100) =>
  v.pipe(
    v.unknown(),
    v.transform((value): unknown[] => {
      const read = typeof value === 'string' ? (readJson(value) ?? readJson(`[${value}]`)) : value;
      return Array.isArray(read) ? read : typeof read === 'number' ? [read] : [];
    }),
    v.maxLength(most, '填写的内容过长'),
    v.array(of),
  );
