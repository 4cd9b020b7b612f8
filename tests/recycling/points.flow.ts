import { expect, test } from '@playwright/test';
import { openAs, people, top } from '../app';

test('the points of a person, of their family and of a month each have their records', async ({ page }) => {
  await openAs(page, people.resident, 'pages/integral/index/index');
  const records = top(page).getByText(/^投放/);
  await expect(records.first()).toBeVisible();
  await top(page).getByRole('tab', { name: '家庭积分' }).click();
  await expect(records.first()).toBeVisible();
  await expect(top(page).getByText('家庭成员认证奖励')).toBeVisible();
  await top(page).getByRole('tab', { name: '个人积分' }).click();
  await expect(records.first()).toBeVisible();
  await expect(top(page).getByText('家庭成员认证奖励')).toBeHidden();
});
