/*
 * Checks that the leading space goes along with the "。".
 */
import { expect, test } from 'vitest';
import { searchWords } from './typed';

test('the full stop of a dictated search term is removed', () => expect(searchWords(' 大米。')).toBe('大米'));
