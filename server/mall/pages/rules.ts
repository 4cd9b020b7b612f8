import { answerAll } from '../../base/answer';
import { mall } from '@/resources/base/call';

/** Rules, one a line. */
export const numbered = (...rules: string[]) =>
  `<ol>${rules.map((rule) => `<li>${rule}</li>`).join('')}</ol>`;

/** The explanations that the mall's activities and cards link to, by operation and field. */
const rules: Record<string, Record<string, unknown>> = {
  'weekly_buy.config': {
    rule: numbered(
      '一次付款，分几期送货。每期送什么、隔多久送一次，以商品页面为准。',
      '第一期的日期由您选择，后面的日期依次顺延。',
      '有一周不在家，可以在送货前两天把这一期往后推。',
      '还没有送出的部分可以申请退款。',
    ),
  },
};

for (const [key, rule] of Object.entries(rules)) answerAll(mall<void, object>(key), () => rule);
