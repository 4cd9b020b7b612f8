/*
 * Checks which tabs `teamTabs` builds from the team's numbers and the mall's own words, and how
 * `describeCondition` puts progress into a percentage and a note.
 */
import { expect, test } from 'vitest';
import { describeCondition } from './distributorLevel';
import { teamTabs } from './team';

const counts = (first_count: number, second_count: number, third_count: number) => ({
  first_count,
  second_count,
  third_count,
});
const named = (name: string) => ({ one_share: { name, default: '' } });

// In the first case the third level's 2 users get no tab, because the second level is empty. Seven
// characters still fit; longer names keep five.
test.each([
  ['a level without users, and the one below it', counts(3, 0, 2), {}, ['一级分销(3)']],
  ['all three', counts(36, 14, 3), {}, ['一级分销(36)', '二级分销(14)', '三级分销(3)']],
  ['numbers that didn’t load', undefined, {}, ['一级分销']],
  ['a word of seven letters', counts(0, 0, 0), named('我直接邀请的人'), ['我直接邀请的人(0)']],
  ['a longer one', counts(1, 0, 0), named('我直接邀请的邻居'), ['我直接邀请...(1)']],
])('the tabs of a team: %s', (_, people, words, names) =>
  expect(teamTabs(people, words).map(({ name }) => name)).toEqual(names),
);

// 60.00 of 50.00 stays at 100 percent, and a required 0 counts as reached.
test.each([
  ['下线用户数', 0, 10, 0, '（0人/10人）'],
  ['累计佣金', '60.00', '50.00', 100, '（60.00元/50.00元）'],
  ['累计消费', '25.00', '100.00', 25, '（25.00元/100.00元）'],
  ['还没有图片的条件', '0.00', '0', 100, '（0.00元/0元）'],
])('the progress of a condition: %s', (key, now, value, done, note) =>
  expect(describeCondition({ key, now, value })).toMatchObject({ rate: done, note }),
);
