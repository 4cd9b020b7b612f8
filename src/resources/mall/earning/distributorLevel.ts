import { mall } from '../../base/call';

/** A condition for a distributor's next level: `now` has to reach `value`. Amounts are texts, in yuan. */
export interface LevelCondition {
  /** The name of the condition: "累计佣金" */
  key: string;
  now: number | string;
  value: number | string;
}

/** A level of distributors; it is enough to meet one of its conditions. */
export interface DistributorLevel {
  name: string;
  /** The benefits of the level. */
  rule: string;
  condition_list: LevelCondition[];
}
/** The name of the user's level, and all higher levels. */
export const distributorLevels = mall<void, { level_name?: string; list: DistributorLevel[] }>(
  'share.level',
  {
    method: 'GET',
  },
);

/** The answer to a distributor who asks for a higher level. */
export interface LevelUp {
  /** 1: the user has reached a new level. */
  status: 0 | 1;
  level_name: string;
  /** The condition that was met, or what is still missing. */
  condition_text: string;
}
/** Raises the user to the highest level of which they meet a condition, even if that skips other levels. */
export const levelUp = mall<void, LevelUp>('share.level_up', { method: 'GET', once: true });

/** The picture and the unit of each condition. */
const conditions: Record<string, [picture: string, unit: string]> = {
  下线用户数: ['people', '人'],
  累计佣金: ['total', '元'],
  已提现佣金: ['money', '元'],
  累计消费: ['ship', '元'],
  下线分销商人数: ['share', '人'],
};

/** The picture of a condition, a note such as "（3人/10人）", and the progress in percent (`rate`). */
export function describeCondition({ key, now, value }: LevelCondition) {
  const [picture, unit = '元'] = conditions[key] ?? [];
  return {
    picture: picture && `/pages/share/image/level-${picture}.png`,
    note: `（${now}${unit}/${value}${unit}）`,
    rate: Number(value) ? Math.min(100, (100 * Number(now)) / Number(value)) : 100,
  };
}
