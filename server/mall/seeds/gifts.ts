/**
 * How far a user has come with their share of a gift. 'got': they haven't claimed it yet. 'paid': they have claimed it,
 * and paid the freight. 'sent' and 'received': it is on its way, or has arrived.
 */
type Step = 'got' | 'paid' | 'sent' | 'received';

/** A gift that a user has bought for others: whoever opens it first gets a share, or the shares are drawn. */
export interface GiftSeed {
  /** The name of the giver, and the greeting on the gift. */
  from: string;
  words: string;
  /** The number of pieces of each goods, by the beginning of their name. */
  goods: Record<string, number>;
  /** How many days ago the gift was bought. */
  days: number;
  /** One user gets the whole gift; otherwise each piece is a share of its own. */
  whole?: true;
  /** The shares are drawn once this number of people take part; if missing, there is no draw. */
  people?: number;
  /** The users who have taken part, by name; '' for those without a share. In a draw the winners come first. */
  participants: Record<string, Step | ''>;
  /** The giver got the money for the remaining shares back. */
  back?: true;
  /** A fixed id, so that an example's address can open it. */
  id?: number;
}

/** The demo resident. */
const ME = '林晓梅';

const gift = (
  from: string,
  words: string,
  days: number,
  goods: GiftSeed['goods'],
  participants: GiftSeed['participants'],
  more: Partial<GiftSeed> = {},
): GiftSeed => ({ from, words, days, goods, participants, ...more });

/** The first of the fixed ids. All other gifts have random ones, which are as long. */
const FIRST_FIXED_ID = 2e14 + 1;
/** A neighbour's draw that lacks one person: the next user who opens it starts the draw. */
const lacksOne = (from: string, words: string, goods: GiftSeed['goods'], index: number) =>
  gift(
    from,
    words,
    0.5,
    goods,
    { 吴桂芳: '', 张卫国: '' },
    { whole: true, people: 3, id: FIRST_FIXED_ID + index },
  );

/**
 * Gifts that the demo resident has sent and got, the oldest first. The resident only sends cheap goods that bring no
 * points, so that these orders hardly change the account's points and member level.
 */
export const gifts = [
  gift('何春燕', '下雨天也要好心情', 51, { 抗风长柄伞: 1 }, { [ME]: 'received' }),
  gift(ME, '小满生日快乐', 45, { 小区地图拼图: 1 }, {}, { back: true }),
  gift(ME, '楼下的猫也要过节', 40, { 冻干小鱼: 1 }, {}, { back: true }),
  gift('周小满', '阿姨，谢谢您教我煲汤', 36, { 双耳搪瓷汤锅: 1 }, { [ME]: 'received' }),
  gift(
    '张卫国',
    '钓鱼协会抽奖，见者有份',
    29,
    { 双层便当盒: 1 },
    { 韩冬: 'received', [ME]: '', 吕明: '' },
    { people: 3 },
  ),
  gift(ME, '尝尝鲜，生吃也甜', 22, { 水果玉米: 3 }, { 吴桂芳: 'received' }, { whole: true }),
  gift('冯丽华', '谢谢你帮我收快递', 19, { 羊毛围巾手套礼盒: 1 }, { [ME]: 'received' }),
  gift(
    '朱建军',
    '猜灯谜的彩头，恭喜恭喜',
    16,
    { 年货礼篮: 1 },
    { [ME]: 'received', 郑海涛: '', 施敏: '' },
    { people: 3 },
  ),
  gift(ME, '恭喜升级当妈妈', 14, { 防胀气奶瓶: 1 }, {}, { back: true }),
  gift('吴桂芳', '少熬夜，多睡觉', 12, { 抱抱熊: 1 }, { [ME]: 'received' }),
  gift(ME, '一人一根，先到先得', 11, { 水果玉米: 3 }, { 沈玉梅: 'received' }, { back: true }),
  gift('杨雪', '一起看雪吧', 9, { 触屏针织手套: 1 }, { 沈玉梅: 'got', [ME]: '' }, { people: 2 }),
  gift(ME, '安心养伤，拼图解闷', 7, { 小区地图拼图: 1 }, { 秦岚: 'paid' }),
  gift(
    ME,
    '读书会的小礼物',
    6,
    { '72%黑巧克力': 3 },
    { 秦岚: 'received', 许志远: 'paid', 施敏: 'got', 吕明: '' },
    { people: 4 },
  ),
  gift('王建国', '茶要两个人喝才香', 5, { 茉莉花茶: 1 }, { [ME]: 'sent' }),
  gift(
    ME,
    '八年的好邻居，新年快乐！',
    4,
    { 水培风信子: 1, '72%黑巧克力': 2 },
    { 王建国: 'paid' },
    { whole: true },
  ),
  gift(ME, '老师辛苦了', 3.5, { 泡沫洗手液: 1 }, { 施敏: 'got' }),
  gift(
    '赵明辉',
    '元宵节开奖，大家都来',
    3,
    { 年货礼篮: 1, 黄油曲奇铁盒: 1, 每日坚果大罐装: 1 },
    { [ME]: '', 沈玉梅: '', 韩冬: '' },
    { people: 6, whole: true },
  ),
  gift(
    ME,
    '楼道大扫除，抽个好帮手',
    2.5,
    { 高粱扫帚: 1 },
    { 赵秀兰: '', 孙志强: '', 蒋文博: '' },
    { people: 5 },
  ),
  gift(ME, '加班的你，记得吃饭', 2, { 三楼陈姨的剁椒酱: 3 }, { 杨雪: 'received', 许志远: 'got' }),
  gift('秦岚', '插花课的小助教，送你的', 1.5, { 水培风信子: 1 }, { [ME]: 'got' }),
  gift(
    '沈玉梅',
    '抽到就是缘分',
    1,
    { 抱抱熊: 1 },
    { [ME]: 'got', 吕明: '', 施敏: '' },
    { people: 3, id: FIRST_FIXED_ID + 3 },
  ),
  lacksOne('赵秀兰', '广场舞队发福利啦', { 羊毛围巾手套礼盒: 1 }, 0),
  lacksOne('郑海涛', '新店开张，同喜同喜', { 老字号五仁酥饼: 2 }, 1),
  lacksOne('何春燕', '谁来陪我喝下午茶', { 黄油曲奇铁盒: 1, 茉莉花茶: 1 }, 2),
];
