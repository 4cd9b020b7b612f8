/*
 * Checks the member card's pure helpers: the shortened title, the icon URLs, the text about gifts,
 * and the term of a card bought now.
 */
import { expect, test } from 'vitest';
import { giftsText, iconsOf, shortTitle, termOf, type CardHolder, type CardOption } from './vipCardDetail';

const month = { expire_day: 30, coupons: [], cards: [] as { send_num: number }[] } as unknown as CardOption;

test('long titles are shortened, and names of default icons are replaced by their URLs', () => {
  expect(['一'.repeat(15), '一'.repeat(16)].map(shortTitle)).toEqual([
    '一'.repeat(15),
    `${'一'.repeat(15)}...`,
  ]);
  const form = {
    vip_icon_list: [['statics/img/app/vip_card/icon2.png', '/own.png'].map((img) => ({ img, name: '' }))],
    vip_number: 4,
    vip_line: 1,
  };
  const setting = { form, is_agreement: 1, agreement_title: '', agreement_content: '' } as const;
  // Only `icon2` has a picture here, so the default path becomes '/two.png'; '/own.png' doesn't
  // match the pattern for default icons and stays as it is.
  expect(iconsOf(setting, { icon2: '/two.png' })[0]!.map(({ img }) => img)).toEqual(['/two.png', '/own.png']);
});

test('coupons and cards that come with a member card are counted', () => {
  const gift = (send_num: number) => ({ id: 1, name: '', note: '', send_num });
  expect(giftsText({ ...month, coupons: [gift(4), gift(2)], cards: [gift(1)] })).toBe('6张优惠券、1张卡券');
  expect(giftsText(month)).toBe('');
});

// A holder's `expire` above 0 moves the start to `end_time`: 2027-01-01 plus 30 days is
// 2027-01-31. The text '0' counts as no card, so the term starts today.
test.each([
  ['no card', undefined, ['2026-12-24', '2027-01-23']],
  ['a card that goes on', { expire: 8, end_time: '2027-01-01 12:00:00' }, ['2027-01-01', '2027-01-31']],
  ['a card that is over', { expire: '0', end_time: '2026-12-20 12:00:00' }, ['2026-12-24', '2027-01-23']],
])('the validity of a new card, for a user with %s', (_, holder, term) => {
  // Months count from 0, so 11 is December.
  const now = new Date(2026, 11, 24, 12).getTime();
  expect(termOf(month, holder as unknown as CardHolder, now)).toEqual(term);
});
