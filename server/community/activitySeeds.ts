/*
 * Provides the activities that `activity.ts` stores when it fills its tables. Dates are worked out
 * from the clock while this module loads, so a new database has activities that lie ahead, and
 * some that are over. They are fixed from then on: moving an activity to a later week is the job
 * of `activity.ts`. That module also inserts each list from last to first, because its queries put
 * the highest id on top.
 */
import { dateText } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/**
 * A negative number goes back in time. The time of day stays that of now, so callers keep only the
 * weekday or the date.
 */
const inDays = (days: number) => new Date(Date.now() + days * DAY);

/**
 * The date of the next `weekday` (0 is Sunday), but neither today nor tomorrow; `weeks` later, or earlier if that
 * is below 0.
 */
function nextDate(weekday: number, weeks = 0) {
  // Counting starts here, which is what rules out today and tomorrow. `getDay` uses the time zone
  // of the process, so that zone must be set before this module loads.
  const dayAfterTomorrow = inDays(2);
  // Adding 7 keeps the result between 0 and 6, since `%` in JavaScript can give a negative number.
  // If today is Wednesday, the day after tomorrow is Friday (5): for Saturday (6) this gives 1,
  // and for Thursday (4) it gives 6, where 4 - 5 alone would give -1.
  const daysToWeekday = (weekday - dayAfterTomorrow.getDay() + 7) % 7;
  // Without `weeks` the date is 2 to 8 days ahead. With -1 it lies between five days ago and
  // tomorrow, so such an activity may be over or still to come. On a Wednesday, Saturday is 3 days
  // ahead, and with -1 it is 4 days ago.
  return dateText(inDays(2 + daysToWeekday + 7 * weeks));
}

/** A made-up activity that neighbours can sign up for. */
interface ActivitySeed {
  /**
   * Searching finds an activity by any part of this text.
   */
  headline: string;
  /** The name of a file in `server/images/activities`. */
  picture: string;
  /** The name of the place, and the full address (`adress`, as the server's records spell it). */
  address_name: string;
  /**
   * Goes into the row under this name, so it has to be spelled like the column.
   */
  adress: string;
  /**
   * The day of both start and end, as `dateText` writes it. `activity.ts` joins it with `from` and
   * `to`: 18:30 becomes the date, a space and 18:30:00.
   */
  date: string;
  /** The times of start and end. */
  from: string;
  /**
   * Must be later than `from` on the same day, as there is no second date: an activity can't run
   * past midnight. The hour needs two digits, because stored times are compared as text, where
   * "9:00" would come after "10:00".
   */
  to: string;
  /** The number of places. */
  num: number;
  /** In yuan. */
  price?: number;
  /** The number of neighbours who have signed up. */
  taken?: number;
  /**
   * Plain text, not HTML: `paragraphs` escapes it and makes a paragraph of each line. The lines in
   * the lists below therefore start at the margin, so that no indentation gets into the text.
   */
  detail: string;
}

/**
 * Builds both address fields from one name, so that they can't differ: 社区食堂 with 和平路36号 gives the
 * full address 滨江街道和平路36号社区食堂.
 */
const addressAt = (address_name: string, roadAndNumber: string) => ({
  address_name,
  adress: `滨江街道${roadAndNumber}${address_name}`,
});
/**
 * Online activities have no street, but both address columns are `NOT NULL`, so the name of the
 * online room fills both.
 */
const classroom = { address_name: '线上课堂', adress: '线上课堂' };
const studio = { address_name: '社区直播间', adress: '社区直播间' };

/** The popular activities, in the order in which the app shows them. */
export const hot: ActivitySeed[] = [
  {
    headline: '邻里联欢会：带一道拿手菜，换一整桌热闹',
    picture: 'party',
    ...addressAt('滨江花园活动室', '中心大街37号'),
    date: nextDate(6),
    from: '18:30',
    to: '21:00',
    num: 60,
    taken: 9,
    detail: `每家带一道菜，活动室备好热茶、饺子和桌椅。七点开席，八点猜灯谜，九点前收拾好回家。
有才艺的邻居请提前十分钟到，吉他和话筒都在。孩子们有一份小礼物，坐满六十人为止。`,
  },
  {
    headline: '亲子烘焙下午茶',
    picture: 'baking',
    price: 9.9,
    ...addressAt('邻里厨房', '梧桐街12号'),
    date: nextDate(6),
    from: '14:00',
    to: '16:30',
    num: 16,
    taken: 5,
    detail: `一个大人带一个孩子，两个半小时做一只六寸的小蛋糕，做好了装盒带走。
面粉、鸡蛋和模具都备好了，请自带围裙。对鸡蛋或坚果过敏的小朋友，请在群里先说一声。`,
  },
  {
    headline: '小区羽毛球友谊赛',
    picture: 'badminton',
    ...addressAt('滨江体育馆', '建设路88号'),
    date: nextDate(0),
    from: '09:00',
    to: '12:00',
    num: 32,
    taken: 11,
    detail: `男双、女双、混双各八对，输了也能再打一场安慰赛。球拍可以借，鞋请穿不留黑印的。
没有搭档也能报名，到场后抽签配对。冠军奖杯是去年的冠军捐的，今年看谁把它搬回家。`,
  },
  {
    headline: '旧书换绿植市集',
    picture: 'market',
    ...addressAt('小区南门广场', '中心大街1号'),
    date: nextDate(6, 1),
    from: '09:30',
    to: '12:00',
    num: 200,
    taken: 14,
    detail: `三本旧书换一盆小绿植，五本换一盆大的。书请干净、不缺页，教辅和过期杂志请直接约上门回收。
换来的书会放进3号楼的读书角。下雨就改到活动室门口的走廊。`,
  },
  {
    headline: '一起包饺子，给楼上的爷爷奶奶送一碗',
    picture: 'dumplings',
    ...addressAt('社区食堂', '和平路36号'),
    date: nextDate(0),
    from: '10:00',
    to: '12:30',
    num: 12,
    taken: 12,
    detail: `荠菜猪肉和香菇鸡蛋两种馅，十二个人包四百个。十一点半开始送，一人负责一个单元。
不会包的来学，会包的来教。围裙和一次性手套都有。`,
  },
  {
    headline: '旧物回收日：现场称重，当场结算',
    picture: 'recycling',
    ...addressAt('小区南门广场', '中心大街1号'),
    // The recycling day of this week, which may be over.
    date: nextDate(6, -1),
    from: '09:00',
    to: '12:00',
    num: 200,
    detail: `旧报纸、纸箱、瓶罐和旧衣物，带到南门广场，称完就结算。纸箱请拆平捆好，瓶罐请倒空。
大件物品请先预约上门回收，回收员会来搬。`,
  },
  {
    headline: '邻里读书会：《城南旧事》',
    picture: 'reading',
    ...addressAt('3号楼活动室', '中心大街37号'),
    date: nextDate(5),
    from: '19:00',
    to: '20:30',
    num: 30,
    taken: 7,
    detail: `这周聊小英子和她的骆驼队。没读完也欢迎来，带上耳朵就行。
活动室有热茶，请自带杯子。孩子可以在旁边的绘本区玩，有志愿者照看。`,
  },
];

/** The online activities, in the order in which the app shows them. */
export const online: ActivitySeed[] = [
  {
    headline: '写福字：云上书法课，零基础也能写',
    picture: 'calligraphy',
    ...classroom,
    date: nextDate(6, 1),
    from: '15:00',
    to: '16:00',
    num: 300,
    detail: `老年大学的周老师教您从握笔开始，一个小时写出第一张像样的福字。
请准备毛笔、墨汁和红纸；没有毛笔，用秃了头的旧水彩笔也行。`,
  },
  {
    headline: '手机拍出好照片：从阳台上的一盆花开始',
    picture: 'camera',
    price: 9.9,
    ...classroom,
    date: nextDate(0),
    from: '19:30',
    to: '20:30',
    num: 100,
    taken: 6,
    detail: `不用买相机，也不用背参数。三个小动作：擦镜头、靠近窗、蹲下来。
课后把照片发到群里，老师一张一张地点评。`,
  },
  {
    headline: '一年四季怎么喝茶？社区医生和茶艺师一起聊',
    picture: 'tea',
    ...studio,
    date: nextDate(2),
    from: '19:00',
    to: '20:00',
    num: 500,
    taken: 8,
    detail: `胃不好能不能喝绿茶，吃药前后要隔多久，隔夜茶到底能不能喝。
社区医生讲身体，茶艺师讲味道，最后留二十分钟回答大家的问题。`,
  },
  {
    headline: '二十分钟八段锦，跟着邻居练',
    picture: 'qigong',
    address_name: '云上活动室',
    adress: '云上活动室',
    date: nextDate(1, 1),
    from: '07:00',
    to: '07:20',
    num: 1000,
    taken: 12,
    detail: `5号楼的孙大哥练了十一年，每天早上七点开着镜头陪大家练一遍。
站在阳台上就够，穿宽松的衣服，空腹或饭后一小时都可以。`,
  },
  {
    headline: '周末烘焙直播：用电饭锅做一只生日蛋糕',
    picture: 'cake',
    price: 12.5,
    ...studio,
    date: nextDate(6, 2),
    from: '10:00',
    to: '11:30',
    num: 80,
    taken: 3,
    detail: `没有烤箱也能过生日。四个鸡蛋、一碗面粉、一口电饭锅，跟着直播同步做。
报名后请提前备好材料：鸡蛋四个、低筋面粉八十克、牛奶五十克、糖四十克。`,
  },
  {
    headline: '旧毛衣改猫窝：手工直播课',
    picture: 'yarn',
    ...studio,
    date: nextDate(3),
    from: '20:00',
    to: '21:00',
    num: 200,
    taken: 4,
    detail: `一件不穿的毛衣、一把剪刀、一根粗针，四十分钟改成一个暖和的猫窝。
没有猫的家庭可以改成坐垫，或者送到南门给流浪猫过冬。`,
  },
  {
    headline: '厨余堆肥入门：给花盆做一桶好土',
    picture: 'compost',
    ...classroom,
    date: nextDate(4),
    from: '19:30',
    to: '20:15',
    num: 300,
    taken: 10,
    detail: `果皮、菜叶和咖啡渣，两个月后变成花最爱的黑土。关键是干湿各一半，不放肉和油。
讲课的是住在顶楼的何姐，她家阳台的番茄去年收了四十斤。`,
  },
  {
    headline: '孩子不爱刷牙怎么办？牙医在线答疑',
    picture: 'teeth',
    ...studio,
    date: nextDate(5),
    from: '20:00',
    to: '20:40',
    num: 500,
    taken: 5,
    detail: `几岁开始用牙膏，乳牙蛀了要不要补，窝沟封闭有没有必要。
问题可以先写在报名表的公司一栏，牙医会挑最多人问的先答。`,
  },
  {
    headline: '一起读绘本：睡前三十分钟',
    picture: 'bedtime',
    address_name: '云上活动室',
    adress: '云上活动室',
    date: nextDate(0, 1),
    from: '20:00',
    to: '20:30',
    num: 300,
    taken: 13,
    detail: `每周日晚上，一位邻居读一本绘本。这周轮到幼儿园的许老师，读《小熊和最好的爸爸》。
关掉大灯，盖好被子，读完就睡觉。`,
  },
  {
    headline: '老照片修复：教您用手机扫描清楚',
    picture: 'album',
    price: 6,
    ...classroom,
    date: nextDate(3, 1),
    from: '15:00',
    to: '16:00',
    num: 60,
    taken: 2,
    detail: `从拍平、去反光到补上折痕，一步一步地来，六十岁以上的学员有助教一对一。
请准备两张想修的照片和一块深色的布。`,
  },
  {
    headline: '家庭急救课：噎住了、摔伤了，先做什么',
    picture: 'first-aid',
    ...studio,
    date: nextDate(2, 1),
    from: '19:00',
    to: '20:30',
    num: 500,
    taken: 15,
    detail: `卫生服务站的护士用枕头演示海姆立克法和心肺复苏，您在家跟着按。
讲完后发一张急救电话和步骤的单子，可以贴在冰箱上。`,
  },
  {
    headline: '尤克里里云合唱：三个和弦唱一首歌',
    picture: 'guitar',
    ...studio,
    date: dateText(inDays(-6)),
    from: '19:00',
    to: '20:00',
    num: 100,
    taken: 9,
    detail: `学会三个和弦，最后一起录一首《送别》。没有琴的邻居负责唱。
合唱的视频剪好后会放在论坛里。`,
  },
];
