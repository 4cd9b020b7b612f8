import { expect, type Locator } from '@playwright/test';
import { dateText, dayText } from '@/resources/base/format';
import { addDays } from '@/resources/mall/goods/bookedDays';

/** A day from today on, as calendars write it: "12月4日". */
export const dayIn = (days: number) => dayText(addDays(dateText(new Date()), days));

/** Taps the first available day with this name, and turns the calendar's pages to find it. */
export async function tapDay(calendar: Locator, name: string | RegExp) {
  const next = calendar.getByRole('button', { name: '下个月' });
  await expect(next).toBeVisible();
  const pattern = typeof name === 'string' ? new RegExp(`^${name}`) : name;
  const day = calendar.getByRole('button', { name: pattern, disabled: false }).first();
  while (!(await day.isVisible())) await next.click();
  await day.click();
}
