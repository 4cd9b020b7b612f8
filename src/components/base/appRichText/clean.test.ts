import { expect, test, vi } from 'vitest';
import { richTextConversion } from './clean';

// Needs a browser, and isn't part of this test.
vi.mock('dompurify', () => ({ default: () => ({ addHook: () => {} }) }));
vi.hoisted(() => vi.stubGlobal('window', {}));

test.each([
  ['<font size="7">大</font>字', '<div style="font-size:48px">大</div>字'],
  // The end of a tag that stays has to stay, too: otherwise the whole rest of the text would be red.
  ['<font color="red">红</font>字', '<font color="red">红</font>字'],
  [
    '<font size="3"><font color="red">红</font>大</font>字',
    '<div style="font-size:17px"><font color="red">红</font>大</div>字',
  ],
])('font tags of old editors: %s', (text, converted) => {
  expect(richTextConversion(text)).toBe(converted);
});
