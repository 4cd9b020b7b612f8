import { open, Refusal } from '../base/own';
import { pageOf } from '../base/paging';
import { timeChange } from '@/core/utils';
import type { Notice } from '@/resources/community/notice';

const list = (...lines: string[]) => `<ol>${lines.map((line) => `<li>${line}</li>`).join('')}</ol>`;

/** Texts that the back office keeps, by what they are about: 1 is for those who book a pickup. */
const notices: Record<string, string> = {
  1: list(
    '请在预约的时间段内留人在家，并保持手机畅通。回收员出发前会给您打电话。',
    '价格以当天的回收价和上门称得的重量为准，页面上的预估仅供参考。',
    '纸箱请拆平捆好，瓶罐请倒空，衣物请洗净晾干并装袋。',
    '大件物品和家电请提前腾出搬运的通道；需要拆卸的，请写在备注里。',
    '回收款以环保金支付，成交后立即到账。',
    '临时有事，请在回收员上门之前取消订单，方便他安排下一位邻居。',
  ),
};

open('/other/selectHash', ({ body }) => {
  const content = notices[String(body.typeId)];
  if (!content) throw new Refusal('内容不存在', 404);
  return { content };
});

/** What the office tells everybody, newest first. */
const announcements: [headline: string, content: string][] = [
  [
    '元旦期间上门回收照常预约',
    '元旦假期上门回收不休息，每天八点到十八点都可以预约。节日里预约的人多，请提前一天选好时间。',
  ],
  [
    '3号楼智能回收箱已恢复使用',
    '3号楼北侧的智能回收箱已经换好新的识别镜头，现在可以照常扫码投放。感谢邻居们这几天的耐心。',
  ],
  [
    '本周六上午南门旧物回收日',
    '周六九点到十二点，南门广场现场称重、当场结算。大件物品请先在应用里预约，回收员会上门搬运。',
  ],
  [
    '厨余垃圾投放时间有调整',
    '从下周一起，厨余垃圾桶每天六点到九点、十七点到二十一点开放，其余时间请投放到3号楼旁的全天投放点。',
  ],
  [
    '读书角来了一批新绘本',
    '3号楼活动室的读书角新添了六十本绘本，周二到周日开放。家里有看完的书，也欢迎送来给小朋友们。',
  ],
  [
    '有害垃圾每月集中收运一次',
    '每月最后一个周日收运有害垃圾。充电电池、灯管和过期药品请放进红色桶，别和其他垃圾混在一起。',
  ],
];

const DAY = 86_400_000;

open('/notice/system', ({ body }) => {
  const notices = announcements.map(([headline, content], index): Notice => {
    const time = `${timeChange(Date.now() - (2 * index + 0.2) * DAY)}.0`;
    return { id: index + 1, headline, content, time, haveRead: 0 };
  });
  return pageOf(notices, body);
});

/** Switches that the back office keeps: "1" lets residents use their QR code and temporary codes. */
open('/control/data', () => [{ controlCode: '1' }]);

open('/forum/getRoleArticle', () => ({ value: '回收须知', img: '/images/recycling-notice.png' }));
