/*
 * Uploads small made-up files and checks that their first bytes, not their name, decide whether
 * they are accepted, which ending they get and which size limit applies. `upload` returns the
 * address of the stored file or the message of a refusal, so one table covers both outcomes. The
 * last test reads a stored video back in part.
 */
import { beforeAll, expect, test } from 'vitest';
import './upload';
import { accountByPhone, demo, newSession } from '../../base/accountRecords';
import { mallServer, ownServer } from '../../base/answer';
import { openDatabase } from '../../base/database';
import { uploadFile } from '@/resources/base/upload';

beforeAll(openDatabase);

const MB = 1024 * 1024;
/**
 * In latin1 each character becomes one byte; UTF-8 would turn `\xff` into two.
 */
const head = (...parts: string[]) => Buffer.from(parts.join(''), 'latin1');
const jpeg = head('\xff\xd8\xff');
/**
 * The brand follows `ftyp` and has four characters, hence the spaces in `qt  `.
 */
const film = (brand: string) => head('\0\0\0\x14ftyp', brand);
const [mp4, mov] = [film('isom'), film('qt  ')];

/**
 * `size` is that of the whole file: zeros fill it up after `start`, so `5 * MB + 1` is one byte
 * over the limit.
 */
async function upload(start: Buffer<ArrayBuffer>, size = 100) {
  const body = new FormData();
  // The file's name doesn't tell its format.
  body.set('file', new File([start, new Uint8Array(size - start.length)], 'holiday.mp4'));
  body.set('id', '');
  const headers = { 'X-Access-Token': newSession(accountByPhone(demo.resident)!.id) };
  const answer = await mallServer.request(`/web/index.php?r=${uploadFile.path}`, {
    method: 'POST',
    headers,
    body,
  });
  const { data, msg } = await answer.json();
  return (data?.url ?? msg) as string;
}

test.each([
  ['a picture', jpeg, 100, /uploads\/[\w-]+\.jpg$/],
  ['a large picture', jpeg, 11 * MB, '图片不能超过10MB'],
  ['a video', mp4, 15 * MB, /uploads\/[\w-]+\.mp4$/],
  ['a recorded voice', head('\xff\xf3\x44\xc4'), 100, /uploads\/[\w-]+\.mp3$/],
  ['an iPhone’s sound', film('M4A '), 100, /uploads\/[\w-]+\.m4a$/],
  ['a large sound', head('ID3'), 5 * MB + 1, '录音不能超过5MB'],
  ['an iPhone’s video', mov, 100, /uploads\/[\w-]+\.mp4$/],
  ['a large video', mp4, 50 * MB + 1, '视频不能超过50MB'],
  ['an iPhone’s picture, which begins like a video', film('heic'), 100, /^只能上传/],
  ['a text', head('hello'), 100, /^只能上传/],
  ['nothing', head(), 0, /^只能上传/],
])('%s', async (_, start, size, answer) => expect(await upload(start, size)).toMatch(answer));

test('a player can request a part of a video', async () => {
  const { pathname } = new URL(await upload(mp4));
  const piece = await ownServer.request(pathname, { headers: { range: 'bytes=4-7' } });
  // Both ends of a range count, so 4-7 are the four bytes after the first four.
  expect([piece.status, piece.headers.get('content-type'), await piece.text()]).toEqual([
    206,
    'video/mp4',
    'ftyp',
  ]);
});
