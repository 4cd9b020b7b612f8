import { mall } from '../../base/call';

/** Something that lifts a distributor to a level, once they have enough of it. Amounts are texts, in yuan. */
export interface LevelCondition {
  key: string;
  now: number | string;
  value: number | string;
}

/** A level of distributors; one of its conditions is enough. */
export interface DistributorLevel {
  name: string;
  /** What it brings, in words. */
  rule: string;
  condition_list: LevelCondition[];
}
/** The level that somebody has, and those above it. */
export const distributorLevels = mall<void, { level_name?: string; list: DistributorLevel[] }>(
  'share.level',
  {
    method: 'GET',
  },
);

export interface LevelUp {
  /** 1: they have risen. */
  status: 0 | 1;
  level_name: string;
  /** By what, or what is still missing. */
  condition_text: string;
}
/** Lifts somebody to the highest level that they have reached. */
export const levelUp = mall<void, LevelUp>('share.level_up', { method: 'GET', once: true });

/** Their pictures, and in what they are counted. */
const conditions: Record<string, [picture: string, unit: string]> = {
  下线用户数: ['people', '人'],
  累计佣金: ['total', '元'],
  已提现佣金: ['money', '元'],
  累计消费: ['ship', '元'],
  下线分销商人数: ['share', '人'],
};

/** How a condition is shown, and how much of it is done, in percent. */
export function conditionShown({ key, now, value }: LevelCondition) {
  const [picture, unit = '元'] = conditions[key] ?? [];
  return {
    picture: picture && `/pages/share/image/level-${picture}.png`,
    note: `（${now}${unit}/${value}${unit}）`,
    rate: Number(value) ? Math.min(100, (100 * Number(now)) / Number(value)) : 100,
  };
}
