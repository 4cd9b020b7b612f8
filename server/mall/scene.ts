import { randomBytes } from 'node:crypto';
import * as v from 'valibot';
import { answerAll, Refusal } from '../base/answer';
import { row, run, table } from '../base/database';
import { text } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { codeMeaning, type CodeMeaning } from '@/resources/mall/posters/poster';

/**
 * QR codes that open a page of the app. `path` and `data` are the page and its parameters, `scene` is the random text
 * that the code has in their place.
 */
table(`CREATE TABLE mall_scenes (
  scene TEXT PRIMARY KEY, path TEXT NOT NULL, data TEXT NOT NULL, until TEXT NOT NULL, UNIQUE (path, data)
);`);

const now = () => timeChange(Date.now());

/** Makes the QR code of a page invalid. */
export const invalidateCode = ({ path, data }: CodeMeaning) =>
  run('DELETE FROM mall_scenes WHERE path = ? AND data = ?', path, JSON.stringify(data));

/**
 * The address of a picture with the QR code that opens a page of the app. Codes hold little text, so this one names the
 * mall's home page and a random `scene`, under which the page is stored here.
 *
 * A page always gets the same code. It is valid until the latest `until` that was asked for, a time such as "2026-12-24
 * 12:00:00"; without one, it is valid for ever.
 */
export function codeFor(root: string, { path, data }: CodeMeaning, until = '9999') {
  const meaning = [path, JSON.stringify(data)];
  run('DELETE FROM mall_scenes WHERE until < ?', now());
  run(
    `INSERT INTO mall_scenes VALUES (?, ?, ?, ?)
     ON CONFLICT (path, data) DO UPDATE SET until = max(until, excluded.until)`,
    randomBytes(8).toString('hex'),
    ...meaning,
    until,
  );
  const sql = 'SELECT scene FROM mall_scenes WHERE path = ? AND data = ?';
  const { scene } = row<{ scene: string }>(sql, ...meaning)!;
  return `${root}/local/qr/pages/mall-index/mall-index?scene=${scene}`;
}

/** The page that a scanned code opens. */
export function pageOfCode(scene: string): CodeMeaning {
  const sql = 'SELECT path, data FROM mall_scenes WHERE scene = ? AND until > ?';
  const found = row<{ path: string; data: string }>(sql, scene, now());
  if (!found) throw new Refusal('二维码已失效', 404);
  return { path: found.path, data: JSON.parse(found.data) as CodeMeaning['data'] };
}

// `token` is the `scene` of the code.
answerAll(codeMeaning, v.object({ token: text() }), ({ asked }) => ({ detail: pageOfCode(asked.token) }));
