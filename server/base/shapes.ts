import * as v from 'valibot';
import { readJson } from './answer';
import { phoneReg } from '@/resources/base/checks';
import { PASSWORD_LENGTH } from '@/resources/base/password';

/**
 * Schemas for the parameters of requests, which come as texts or as numbers. Each schema converts a value to its type,
 * and refuses an invalid one with the given message.
 */

/** Any single value; null is read as an empty text. */
const primitive = v.nullable(v.union([v.string(), v.number(), v.boolean()], '填写的内容有误'), '');

/**
 * An optional parameter. A missing one is passed to its schema as null, which is read as empty: a text as "", a number as
 * 0, a list as []. The cast only serves the compiler.
 */
export const maybe = <T extends v.GenericSchema>(schema: T) =>
  v.optional(schema, null as null & v.InferInput<T>);

/** A required parameter that the local servers don't use. */
export const unread = v.unknown();

/** A text, trimmed. It can be empty, unless there is a message for that case, `ifEmpty`. */
export const text = (maxLength = 200, ifEmpty?: string) => {
  const anyText = v.pipe(
    primitive,
    // Direction marks in a name would reverse the text behind it.
    v.transform((value) =>
      String(value)
        .replace(/[\u202A-\u202E\u2066-\u2069]/g, '')
        .trim(),
    ),
    v.maxLength(maxLength, '填写的内容过长'),
  );
  // Invisible characters alone count as empty.
  return ifEmpty ? v.pipe(anyText, v.regex(/[^\s\p{C}]/u, ifEmpty)) : anyText;
};

/** One of the given words. */
export const oneOf = <const T extends string>(words: readonly T[], message = '填写的内容有误') =>
  v.pipe(text(), v.picklist(words, message));

export const phoneNumber = (message = '请输入正确的手机号') => v.pipe(text(20), v.check(phoneReg, message));

const { least: minLength, most: maxLength } = PASSWORD_LENGTH;
const wrongLength = `密码长度为${minLength}至${maxLength}位`;
/** A new password that a user chooses. Unlike a `text()` it isn't trimmed, as spaces belong to it. */
export const newPassword = v.pipe(
  v.string(wrongLength),
  v.minLength(minLength, wrongLength),
  v.maxLength(maxLength, wrongLength),
);

/** A number within limits; an empty one is 0. */
export const number = (message = '填写的数字有误', min = -1e12, max = 1e12) =>
  v.pipe(
    primitive,
    v.transform(Number),
    v.finite(message),
    v.minValue(min, message),
    v.maxValue(max, message),
  );

/** A whole number; an empty one is 0. */
export const whole = (message = '填写的数字有误', min = 0, max = 1e9) =>
  v.pipe(number(message, min, max), v.integer(message));

/**
 * The id of a record, or another whole number, such as a flag or a position in a list. Anything else is read as 0. No
 * record has this id, except for the mall's own shop.
 */
export const id = () =>
  v.pipe(
    primitive,
    v.transform(Number),
    v.transform((value) => (Number.isInteger(value) && Math.abs(value) < 1e15 ? value : 0)),
  );

// Numbers and sizes of pages are read by `id()`, too: it turns an invalid value into 0 instead of refusing it.
const page = v.pipe(
  id(),
  v.transform((value) => Math.max(1, value)),
);
/** The number of rows on a page: `usual` if the request names none. */
const sizeOr = (usual: number) =>
  v.pipe(
    id(),
    v.transform((size) => Math.min(Math.max(1, size || usual), 1000)),
  );

/** Number and size of a list's page, both at least 1; the size is `usual` if the request names none. */
export const pagesOf = (usual: number) => ({ page, size: maybe(sizeOr(usual)) });
export const paging = pagesOf(10);
/** Number and size of a list's page, for calls that always send the size. An invalid size is read as 10. */
export const sizedPaging = { page, size: sizeOr(10) };

/** An uploaded file. */
export const file = v.instance(File, '请选择图片');

/**
 * A list of values that match `item`. It may come as an array, as a text ("[1,2]" or "1,2"), or as a single number;
 * anything else is read as an empty list.
 */
export const list = <T extends v.GenericSchema>(item: T, maxLength = 100) =>
  v.pipe(
    v.unknown(),
    v.transform((value): unknown[] => {
      const parsed = typeof value === 'string' ? (readJson(value) ?? readJson(`[${value}]`)) : value;
      return Array.isArray(parsed) ? parsed : typeof parsed === 'number' ? [parsed] : [];
    }),
    v.maxLength(maxLength, '填写的内容过长'),
    v.array(item),
  );
