/*
 * Checks that a sheet or question ends unanswered when it is replaced or its page is covered,
 * which the test simulates by setting `stack.top`.
 */
import { expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { confirm, dialogs, showActionSheet } from './dialogs';
import type { Page } from './ownPage';
import { stack } from './pages';

test('whoever waits for a question hears when it goes, also after the widget that has asked', async () => {
  const page = (key: string) => ({ key }) as Page;
  stack.top = page('first');
  const fail = vi.fn();
  showActionSheet({ itemList: ['拍照'], fail });
  showActionSheet({ itemList: ['支付宝'] });
  expect(fail).toHaveBeenCalledOnce();
  expect(dialogs.sheet?.itemList).toEqual(['支付宝']);

  const widget = effectScope();
  const answer = widget.run(() => confirm('是否删除'));
  // If the watch ended with this scope, `answer` would stay pending.
  widget.stop();
  // Closes the question with undefined, which `confirm` turns into false, and the second sheet
  // too.
  stack.top = page('second');
  expect(await answer).toBe(false);
  expect(dialogs).toMatchObject({ modals: [], sheet: null });
});
