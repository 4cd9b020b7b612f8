/*
 * Answers one fixed list of questions about door-to-door recycling. Each paragraph is wrapped in a
 * `<p>` and joined without escaping, so the texts here are HTML. The list is built once, while the
 * module loads: the booking hours are the start of the first pickup slot and the end of the last,
 * and an empty slot list would stop the loading.
 */
import { answerAll } from '../base/answer';
import { pickupSlots } from '@/resources/recycling/pickup';
import { recyclingGuide, type GuideEntry } from '@/resources/recycling/recyclingGuide';

/** A question with the paragraphs of its answer. */
const question = (title: string, ...paragraphs: string[]): GuideEntry => ({
  title,
  content: paragraphs.map((text) => `<p>${text}</p>`).join(''),
});

/** Questions of residents about door-to-door recycling. */
const guide = [
  question(
    '怎么预约上门回收？',
    '在回收首页选择物品的种类，填好地址、时间和物品后提交。附近的回收员接单后，会按约好的时间上门。',
    `每天${pickupSlots()[0]!.startTime}到${pickupSlots().at(-1)!.endTime}都可以预约，最早当天，最晚后天。`,
  ),
  question(
    '哪些东西可以回收？',
    '旧报纸、纸箱、塑料瓶、易拉罐、玻璃瓶、旧衣物、家电和家具都可以。',
    '用过的纸巾、一次性餐盒和破损的陶瓷不能回收，请投放到其他垃圾桶。电池、灯管和过期药品属于有害垃圾，请投放到红色的桶里。',
  ),
  question(
    '交给回收员之前要准备什么？',
    '瓶罐倒空、冲洗干净，纸箱拆开压平，衣物装袋。纸类请保持干燥，受潮的纸会影响价格。',
    '旧手机和电脑请先退出账号，清除里面的个人信息。',
  ),
  question(
    '价格是怎么算的？',
    '下单时看到的是预估价，按附近站点当天的平均价格计算。最后的金额由回收员上门称重后确定。',
    '家具等大件物品没有统一的价格，请和回收员当面商量。',
  ),
  question(
    '环保金什么时候到账？',
    '回收员在您家门口完成订单后，环保金马上到账。每一笔都可以在“回收记录”里查到。',
  ),
  question(
    '可以取消订单吗？',
    '回收完成之前都可以取消：打开订单，点“取消订单”。如果回收员已经出发，请先打个电话说一声。',
    '取消定期回收的订单后，以后也不再自动上门。',
  ),
];

// Every request gets the same array, so later changes of the slots show only after a restart.
answerAll(recyclingGuide, () => guide);
