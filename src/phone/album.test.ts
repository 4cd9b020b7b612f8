/*
 * Runs `batchSave` against a mocked album while the test answers its dialogs, covering access
 * granted late, access refused twice and a failed download.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { answerModal, dialogs } from '@/core/dialogs';
import { batchSave } from './album';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';
import * as album from './albumFiles';

// Only `saveToAlbum` is replaced; the real `isRefusal` still has to recognise `denied`.
vi.mock('./albumFiles', async (original) => ({ ...(await original<typeof album>()), saveToAlbum: vi.fn() }));
vi.mock('./permissions', () => ({ openAppSettings: vi.fn() }));
const { saveToAlbum } = vi.mocked(album);
// `batchSave` asks for access only while its page is on top of the stack.
stack.top = { key: 'poster' } as Page;
const page = stack.top;
const denied = { code: 'accessDenied' };

beforeEach(() => {
  vi.resetAllMocks();
  vi.stubGlobal('Capacitor', { getPlatform: () => 'android' });
  dialogs.toast = null;
});

async function agree(content: string) {
  await vi.waitFor(() => expect(dialogs.modals[0]?.content).toBe(content), 60_000);
  answerModal(dialogs.modals[0]!.id, true);
}

test('saving goes on once the album is allowed in the settings', async () => {
  saveToAlbum.mockRejectedValueOnce(denied);
  const saved = batchSave(page, ['a.png', 'b.png']);
  await agree('您好,请先授权保存到相册权限');
  await expect(saved).resolves.toBe(true);
  // "a.png" comes twice because the whole list starts again after the settings.
  expect(saveToAlbum.mock.calls.map(([url]) => url)).toEqual(['a.png', 'a.png', 'b.png']);
});

test('nothing is saved when the album stays closed', async () => {
  // Every attempt is refused, so the retry fails too and the second dialog appears.
  saveToAlbum.mockRejectedValue(denied);
  const saved = expect(batchSave(page, 'a.png')).resolves.toBe(false);
  await agree('您好,请先授权保存到相册权限');
  await agree('授权失败，请稍后重新获取');
  await saved;
  // The second dialog replaces the toast.
  expect(dialogs.toast).toBeNull();
});

test('one failed picture is a failure, and the person hears of it', async () => {
  saveToAlbum.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('HTTP 404'));
  await expect(batchSave(page, ['a.png', 'b.png'])).resolves.toBe(false);
  // The empty `loading` shows that the loading text is removed even after a failure.
  expect([dialogs.toast?.title, dialogs.loading]).toEqual(['下载失败', []]);
});
