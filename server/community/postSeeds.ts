// Made-up posts of the forum, in one list for each of its categories.

/**
 * A comment: the name of its author, its text, how many minutes after the post it was written (but at least a minute
 * ago), its likes, and the reply of the post's author.
 */
type CommentSeed = [name: string, content: string, minutesLater: number, likes?: number, reply?: string];

export interface PostSeed {
  /** If empty, the post has the title of the office's `article`. */
  title: string;
  /** The post's age in minutes. */
  ago: number;
  /**
   * How lists arrange the pictures. 0: a small one beside the title, 1 (the default): one below the other, 2 and 3: two
   * or three side by side.
   */
  layout?: number;
  /** Names of pictures in `images/posts`. */
  pictures?: string[];
  text?: string;
  /** The name of a file in `articles`: the post shows the text and the picture of that article of the office. */
  article?: string;
  likes: number;
  views: number;
  comments?: CommentSeed[];
}

const HOUR = 60;
const DAY = 24 * HOUR;

/** Posts of the category 新鲜事. */
export const news: PostSeed[] = [
  {
    title: '周末旧物市集回顾：一上午，四十多件旧物找到了新主人',
    pictures: ['market'],
    ago: 12,
    likes: 86,
    views: 328,
    text: `八点半支起第一张桌子，九点就排起了队。小熊跟着一年级的妹妹回了家，滑板车换走了两盆绿萝，最抢手的是赵阿姨的搪瓷盘，开张三分钟就没了。
没换出去的书放进了3号楼的读书角，衣服洗净后交给了回收员。下一场在两周后的周六，想摆摊的邻居请提前把东西擦干净。`,
    comments: [
      ['孙志强', '我家的台灯是在这儿换的，孩子每天写作业都用它。', 4, 12, '下次给它配个新灯泡！'],
      ['周小满', '下次能不能有玩具专场？家里的积木快堆到门口了。', 6, 8],
      ['吴桂芳', '搪瓷盘是我买走的，比我妈那个还亮。', 8, 5],
      ['林晓梅', '下一场我带一箱绘本来。', 9, 3],
    ],
  },
  {
    title: '3号楼的读书角开张了，下班顺路来坐坐，茶水自取',
    article: 'reading-corner',
    layout: 0,
    ago: 2 * HOUR,
    likes: 42,
    views: 216,
    comments: [
      ['沈玉梅', '周三去了，靠窗的位子真舒服。', 30, 4],
      ['蒋文博', '晚上八点以后能开吗？加班的人也想看书。', 50, 6, '正在找志愿者，找到了就开到九点半。'],
    ],
  },
  {
    title: '求助：谁家有梯子能借一个下午？想换客厅的灯',
    ago: 5 * HOUR,
    likes: 9,
    views: 74,
    text: `层高三米二，椅子够不着。借半天就还，附送一盘刚出炉的桃酥。我在5号楼2单元。`,
    comments: [
      ['郑海涛', '我家有，晚上七点以后来拿，7号楼1单元。', 12, 7, '太好了，桃酥给您留着！'],
      ['冯丽华', '换灯前记得拉闸。', 25, 11],
    ],
  },
  {
    title: '闲置交换：小熊、吉他和台灯，换几盆绿植',
    pictures: ['bear', 'guitar', 'lamp'],
    layout: 3,
    ago: DAY + 2 * HOUR,
    likes: 27,
    views: 143,
    text: `孩子长大了，小熊洗得干干净净。吉他缺一根弦，台灯一切正常。
想换绿萝、吊兰这类好养的，不挑大小。周末两天都在家，来之前说一声就行。`,
    comments: [['周小满', '小熊还在吗？我拿一盆薄荷来换。', 90, 2, '在的，周六上午来！']],
  },
  {
    title: '厨余垃圾不发臭的两个小办法',
    pictures: ['peel', 'freezer'],
    layout: 2,
    ago: 2 * DAY + HOUR,
    likes: 63,
    views: 402,
    text: `第一个办法：沥水。菜叶和果皮在水槽里控干十分钟，再垫一张旧报纸，桶底就不会有汤。
第二个办法：冷冻。鱼骨和虾壳装进保鲜盒放冷冻层，等到投放时间再拿下楼，一点味道都没有。`,
    comments: [
      ['赵秀兰', '冷冻这招我用了三年，夏天全靠它。', 60, 9],
      ['许志远', '报纸吸水比纸巾强多了。', 200, 3],
    ],
  },
  {
    title: '四个颜色的桶，一次讲清楚',
    article: 'sorting',
    layout: 0,
    ago: 3 * DAY,
    likes: 118,
    views: 960,
    comments: [['秦岚', '打印出来贴在厨房了，孩子比我记得快。', 300, 14]],
  },
  {
    title: '联欢会节目单出炉，还差一位魔术师',
    ago: 4 * DAY,
    likes: 51,
    views: 287,
    text: `合唱两个、小品一个、尤克里里弹唱一个，5号楼的双胞胎要表演抖空竹。
主持人还想要一个魔术压轴，会变硬币、变手帕、变没了老公的私房钱都可以。请在下面留言。`,
    comments: [['吕明', '我会变扑克牌，不过只会一个。', 120, 10, '一个就够了，请准备五分钟！']],
  },
  {
    title: '小区少年队赢了，三比二',
    pictures: ['soccer'],
    ago: 5 * DAY,
    likes: 77,
    views: 351,
    text: `上半场零比二，下半场换上了三年级的小杨，一个人进了两个。最后一分钟，守门员把球开到了对方门里。
感谢在场边喊哑了嗓子的爸爸妈妈，也感谢对手请大家喝的酸梅汤。下个月客场再战。`,
  },
  {
    title: '3号楼的橘猫有名字了',
    pictures: ['cat'],
    layout: 0,
    ago: 6 * DAY,
    likes: 95,
    views: 512,
    text: `投票结束，“年糕”以四十一票胜出，“煤气罐”以两票之差落选。
年糕已经绝育，每天早晚各喂一次，碗在车棚的木箱里。请不要喂它牛奶和剩菜。`,
    comments: [['何春燕', '煤气罐明明更贴切。', 45, 21]],
  },
  {
    title: '周六上午免费修自行车，带上您的“老伙计”',
    pictures: ['bicycle'],
    layout: 0,
    ago: 7 * DAY,
    likes: 33,
    views: 198,
    text: `退休的钳工孙师傅在南门支摊，补胎、调刹车、上油都不收钱，只收旧零件。
换新的内胎请自备。孩子的平衡车也能看。`,
  },
  { article: 'award', title: '', ago: 9 * DAY, likes: 58, views: 431 },
  { article: 'playground', title: '', layout: 0, ago: 12 * DAY, likes: 49, views: 377 },
  { article: 'pickup', title: '', ago: 15 * DAY, likes: 71, views: 688 },
];

/** Posts of the category 邻里互助. */
export const help: PostSeed[] = [
  {
    title: '每周三上午去人民医院，车上还有两个空位',
    ago: 3 * HOUR,
    likes: 24,
    views: 96,
    text: `八点从东门出发，十一点半左右回来。顺路带两位去看病或取药的老人，不用给油钱。
需要轮椅的请提前一天说，我好腾出后备箱。`,
    comments: [['冯丽华', '替我妈谢谢您，下周三她要复查。', 40, 5, '好的，八点东门见。']],
  },
  {
    title: '借轮椅、拐杖和护理床，找社区服务中心登记就行',
    ago: DAY,
    likes: 37,
    views: 164,
    text: `轮椅六把，拐杖十副，护理床两张，押一百元，用完退还。周一到周五九点到五点，带身份证。
家里有闲置的也可以送来，消毒后借给下一位。`,
  },
  {
    title: '出差三天，求好心邻居帮忙遛狗',
    ago: 2 * DAY,
    likes: 18,
    views: 133,
    text: `八岁的老柴犬，不叫不闹，早晚各走二十分钟。狗粮和拾便袋都备好了，回来带特产。`,
    comments: [['朱建军', '我每天六点跑步，带它一起走。', 15, 8, '您是我的救星！']],
  },
  {
    title: '校服往下传：一年级到六年级，洗净叠好自取',
    ago: 6 * DAY,
    likes: 66,
    views: 420,
    text: `衣架在活动室门口，按身高挂，拿一件请尽量放一件。破了的请不要挂，直接约旧衣回收。`,
  },
];

/** Posts of the category 分类课堂. */
export const lessons: PostSeed[] = [
  {
    title: '一杯没喝完的奶茶，要分几步扔',
    ago: 8 * HOUR,
    likes: 54,
    views: 301,
    text: `第一步，把剩下的奶茶倒进水池；第二步，珍珠和果肉进厨余桶；第三步，杯子和吸管进其他垃圾；第四步，干净的杯盖和纸套可以回收。
嫌麻烦？喝完它，只剩最后两步。`,
    comments: [['施敏', '第五步：下次点小杯。', 20, 17]],
  },
  { article: 'kitchen-waste', title: '', ago: 4 * DAY, likes: 82, views: 540 },
  { article: 'harmful', title: '', layout: 0, ago: 8 * DAY, likes: 45, views: 322 },
  { article: 'clothes', title: '', layout: 0, ago: 11 * DAY, likes: 39, views: 276 },
];

/** Posts of the category 生活妙招. */
export const tips: PostSeed[] = [
  {
    title: '半个柠檬，擦亮一个水龙头',
    pictures: ['lemon'],
    layout: 0,
    ago: HOUR,
    likes: 73,
    views: 388,
    text: `切面直接贴在水垢上，包一层保鲜膜，半小时后用旧海绵一擦就掉。
擦完的柠檬别扔，放进冰箱还能去味，最后再进厨余桶。`,
    comments: [['吴桂芳', '试了，连十年的花洒都通了。', 70, 12]],
  },
  {
    title: '出门一周，花怎么不渴死',
    pictures: ['cactus'],
    ago: 2 * DAY + 5 * HOUR,
    likes: 61,
    views: 344,
    text: `一根棉绳，一头埋进土里，一头放进水杯，水会自己爬上去。出门前先浇透，再把花从窗边挪到阴凉的地方。
仙人掌什么都不用做，它只怕您太关心它。`,
  },
  {
    title: '玻璃罐的十种活法，先说最好看的一种',
    pictures: ['jar'],
    layout: 0,
    ago: 5 * DAY,
    likes: 48,
    views: 259,
    text: `蜂蜜吃完了，罐子用热水泡十分钟，标签一撕就掉。插一枝郁金香，摆在餐桌上，比买来的花瓶还合适。
其余九种：装米、装纽扣、腌萝卜、当笔筒、养薄荷、存零钱、做灯罩、分装洗衣粉、送给邻居。`,
  },
  {
    title: '快递纸箱先拆胶带，再压扁',
    ago: 9 * DAY,
    likes: 35,
    views: 230,
    text: `胶带混进纸浆会堵机器，所以带胶带的纸箱卖不上价。用钥匙一划、一撕，三秒钟。
攒够一捆再约上门，比零散地卖多得一两块环保金。`,
  },
];
