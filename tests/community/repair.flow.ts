/*
 * Opens one device's repair record while the server's answers lack its model and past repairs, and
 * checks that the name still appears and the upload form can be reached.
 */
import { expect, test } from '@playwright/test';
import { isAt, openAs, people, tap, top } from '../app';

test('a device without details can be repaired and recorded', async ({ page }) => {
  // The route has to stand before the page opens, or the first answer would arrive complete.
  await page.route('**/facility//query/**', async (route) => {
    const answer = await (await route.fetch()).json();
    for (const device of answer.data.list) {
      delete device.model;
      delete device.repairs;
    }
    await route.fulfill({ json: answer });
  });
  await openAs(page, people.recycler, 'pages/repair/record/record?machineId=VB20260010');
  await expect(top(page).getByLabel('设备名称')).not.toHaveValue('');
  await tap(page, '维修');
  await isAt(page, 'pages/repair/upload-info/upload-info');
});
