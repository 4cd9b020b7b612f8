/*
 * Checks that a colour is taken, in its own spelling, from a declaration outside comments, and
 * that other notations throw.
 */
import { expect, test } from 'vitest';
import { ownColour } from './colour';

test.each([
  ['--mark: #3a7bff;', '#3a7bff'],
  ['--mark:#3A7BFF ; /* was #2860e8; */', '#3A7BFF'],
  ['/* --mark: #2860e8; */\r\n  --mark: #3a7bff;\r\n', '#3a7bff'],
])('the app’s colour is read from the stylesheet %j', (styles, colour) =>
  expect(ownColour(styles, 'mark')).toBe(colour),
);

// `--remark` is refused because the hyphens must stand directly before the name.
test.each(['--mark: #38f;', '--mark: blue;', '--remark: #3a7bff;'])(
  'the stylesheet %s is refused: a colour needs six digits',
  (styles) => expect(() => ownColour(styles, 'mark')).toThrow('colours.css needs --mark in six digits'),
);
