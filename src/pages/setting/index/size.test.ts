/*
 * Checks sizes where units change: 1048575 bytes stay in KB, and 2 ** 41 stays in GB, the largest
 * unit.
 */
import { expect, test } from 'vitest';
import { sizeText } from './size';

test.each([
  [0, '0B'],
  [1023, '1023B'],
  [1024, '1.00KB'],
  [1536, '1.50KB'],
  [1048575, '1024.00KB'],
  [1048576, '1.00MB'],
  [1073741824, '1.00GB'],
  [2 ** 41, '2048.00GB'],
])('%i bytes are shown as %s', (bytes, text) => expect(sizeText(bytes)).toBe(text));
