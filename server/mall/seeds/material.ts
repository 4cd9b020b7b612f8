/** A text with pictures or a video that the mall has prepared for users, to share it with friends (素材). */
export interface MaterialSeed {
  /** The beginning of the name of the goods that the text is about; without it, the text is neighbourhood news. */
  goods?: string;
  /** When it was published: days ago, and the time of day. */
  at: [days: number, clock: string];
  /** The text stands above all others. */
  pinned?: true;
  /** Files in `/images/mall`. */
  pictures?: string[];
  /** The file name of the video, and of the picture that is shown before it plays. */
  video?: string;
  text: string;
}

export const material: MaterialSeed[] = [
  {
    goods: '现摘蜜橘',
    at: [0, '08:30'],
    pinned: true,
    pictures: ['goods/oranges', 'goods/oranges-cut', 'material/delivery'],
    text: `刚从树上剪下来的蜜橘，皮薄汁多，孩子一口气能吃三个。
5斤一箱，楼下就能自提，不用等快递。
怎么挑都不会错：每一箱都是果农自己装的，大小差不多，磕坏一个赔两个，拍张照片就行。
箱底垫了稻草，放在阳台能吃两个星期。
家里有老人的，先焐热了再给，不凉胃。
要几箱在下面说一声，我一起拿。`,
  },
  {
    goods: '双耳搪瓷汤锅',
    at: [1, '17:05'],
    pictures: ['goods/pot', 'goods/pot-table', 'goods/pot-basket'],
    text: '天冷了，晚饭来一锅热的。双耳搪瓷汤锅，明火电磁炉都能用，两个人到一家人都够。',
  },
  {
    goods: '羊毛围巾手套',
    at: [1, '10:20'],
    pictures: [
      'goods/scarf',
      'goods/scarf-red',
      'goods/scarf-blue',
      'goods/scarf-gloves',
      'goods/scarf-gift',
    ],
    text: `给妈妈挑的围巾，她说“太贵了退掉”，然后每天都戴。
细羊毛加了羊绒，围两圈护住下巴，脖子一点也不痒。
燕麦、红、蓝三种颜色，手套是一套的。
盒子里留了一张空白贺卡，写两句话再送，比什么都强。
拿不准颜色的，选燕麦色，配什么外套都好看。`,
  },
  {
    goods: '年货礼篮',
    at: [2, '09:15'],
    pictures: ['goods/new-year', 'goods/new-year-table', 'goods/new-year-envelope'],
    text: `走亲戚不知道拎什么，就拎这一篮。
坚果、糖、酥饼、蜜橘、花茶，还有一副书法班老师手写的春联。`,
  },
  {
    goods: '手工三鲜水饺',
    at: [2, '07:40'],
    pictures: ['goods/dumplings', 'goods/dumplings-bowl', 'topics/dumplings-2'],
    text: `食堂阿姨早上现包的水饺，一袋40只，冻得硬硬的送到家。
下班晚了、不想做饭了、孩子喊饿了，水开下锅，十分钟就能吃。
水开以后点三次凉水，浮起来再等一分钟，皮不破，馅不散。
冷冻食品不走快递，住得近才吃得到，这就是当邻居的好处。
蘸料我家是醋加一点点糖，您家呢？`,
  },
  {
    goods: '当季新米',
    at: [3, '11:00'],
    pictures: ['goods/rice', 'goods/rice-bowl', 'topics/rice-1'],
    text: '碾好不到七天的新米，煮的时候少放半指水。揭锅那一下，隔壁都来问今天吃什么。',
  },
  {
    goods: '粗陶茶壶',
    at: [4, '15:30'],
    pictures: ['goods/teapot', 'goods/teapot-table', 'goods/teapot-green', 'goods/teapot-blue'],
    text: '一把壶，两只杯，正好够两个人坐一下午。壶嘴不滴水，这件事做壶的师傅练了十一年。',
  },
  {
    goods: '幸福树小盆栽',
    at: [5, '09:50'],
    pictures: ['goods/tree', 'goods/tree-window'],
    text: `养什么死什么的朋友，从这一盆开始。
一周浇一次水，放在离窗一米的地方，别的都不用管。养死了包换一次。`,
  },
  {
    goods: '泡沫洗手液',
    at: [6, '19:10'],
    pictures: ['goods/handwash', 'goods/handwash-bubbles'],
    text: '自从换了这瓶，不用再喊孩子洗手了。一按就是一朵云，桃子味，瓶子用完还能去驿站灌。',
  },
  {
    goods: '彩虹风筝',
    at: [8, '16:20'],
    pictures: ['goods/kite', 'goods/kite-sky'],
    text: '周末河堤放风筝，有一起的吗？三级风就能飞，线轮不缠手，大人比孩子玩得久。',
  },
  {
    goods: '水培风信子',
    at: [9, '10:05'],
    pictures: ['goods/hyacinth', 'goods/hyacinth-new-year', 'topics/balcony-3'],
    text: `现在买回家，过年正好开，满屋子都是香的。
根须碰到水就行，不用土，也不招虫。`,
  },
  {
    goods: '橙花蜂蜜',
    at: [12, '14:45'],
    pictures: ['goods/orange-honey', 'goods/orange-honey-toast'],
    text: '橙子开花只有二十来天，一年就这么几十罐。颜色浅，味道轻，抹面包、拌酸奶都不抢味。',
  },
  {
    at: [0, '07:50'],
    video: 'market',
    text: `周六早市搬到了中心广场，六点半到十点。
菜是河对岸现拔的。自己带布袋子来，摊主多送一把葱。`,
  },
  {
    at: [1, '19:30'],
    pictures: ['topics/dumplings-1', 'topics/dumplings-2', 'topics/dumplings-3', 'topics/dumplings-4'],
    text: `活动室包饺子，来了四十个人，面和了三盆。
东北来的李师傅说，好面要“三光”：手光、盆光、面光。
和到第三盆，他的手先不行了，换成二年级的小朋友踩在凳子上揉。
馅一共四种，白菜猪肉最先没。
5号楼赵爷爷包的像元宝，他说那是他唯一会的一种，学了六十年。
下次是腊八，煮粥，缺三口大锅，家里有的请到居委会说一声。`,
  },
  {
    at: [3, '12:15'],
    pictures: ['topics/snow-share'],
    text: '天气预报说这几天有雪。楼道口放了防滑垫，也放了两把扫帚，谁先下楼谁先扫，扫完的人可以先堆雪人。',
  },
  {
    at: [5, '18:00'],
    pictures: ['topics/soup-share', 'topics/kitchen-1'],
    text: `3号楼王阿姨的萝卜汤方子，问的人太多，干脆写下来：
萝卜先用一点油煎到边上发黄，再加开水炖，汤自己就白了。
盐最后五分钟才放。`,
  },
  {
    at: [7, '09:00'],
    pictures: ['topics/clothes-1', 'topics/clothes-2'],
    text: `换季收拾出来的旧衣服，洗干净装袋，放进楼下的回收箱就行。
还能穿的会送到山里的学校，不能穿的做成拖把和隔音棉。
棉被、枕头和内衣不收。
袋口请扎紧，下雨天也不会湿。
上个月我们小区一共收了四百二十公斤，够装满一辆小货车。`,
  },
  {
    at: [10, '20:10'],
    pictures: ['topics/tea-share'],
    text: '周三晚上七点，江边茶室试新茶，不收钱，只收一个故事。位子十二个，来晚了就站着喝。',
  },
];
