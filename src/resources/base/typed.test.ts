import { expect, test } from 'vitest';
import { searchWords } from './typed';

test('a dictated word is searched for without its stop', () => expect(searchWords(' 大米。')).toBe('大米'));
