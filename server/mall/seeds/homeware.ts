import type { Shelf } from './goods';

/** Things for the home that the mall sells from the first start, by category. Prices are in yuan. */
export const homeware: Shelf = {
  床品: [
    {
      name: '水洗棉四件套，越洗越软',
      subtitle: '像睡在晒过太阳的棉花里',
      pictures: ['bedding', 'bedding-night'],
      price: 259,
      original: 399,
      sold: 184,
      unit: '套',
      options: { 颜色: ['海军蓝', '豆沙粉', '鼠尾草绿'], 尺寸: ['1.5米床', '1.8米床'] },
      optionPictures: ['bedding-blue', 'bedding-pink', 'bedding-green'],
      // The surcharge of each combination of options: both sizes in blue, then in pink, then in green.
      surcharges: [0, 30, 0, 30, 0, 30],
      // The index of the combination that is sold out.
      soldOut: [3],
      // Members pay less.
      member: true,
      detail: `布先洗过再裁，所以买回来就是软的，也不会再缩水。
不用熨，有一点皱才好看。`,
    },
  ],
  毛巾: [
    {
      name: '长绒棉毛巾 三条装',
      subtitle: '一家三口，一人一个颜色',
      pictures: ['towels', 'towels-bath'],
      price: 39,
      original: 59,
      sold: 1043,
      unit: '组',
      detail: `新疆长绒棉，吸水快，第一次洗就不掉毛。
挂在那里，谁的是谁的，一眼就知道。`,
    },
  ],
  桌椅沙发: [
    {
      name: '榉木餐椅，坐得住一顿长饭',
      subtitle: '送货的师傅帮您装好再走',
      pictures: ['chair', 'chair-corner'],
      price: 268,
      original: 320,
      sold: 72,
      unit: '把',
      // Buyers have to take at least two chairs. Only riders deliver them; `express` is a note about the delivery.
      minQuantity: 2,
      ways: ['city'],
      express: '免费上门安装',
      params: [
        ['材质', '榉木，木蜡油'],
        ['座高', '45厘米'],
      ],
      detail: `椅背的弧度是照着人的腰来的，吃完饭还愿意再坐半小时。
榫卯结构，没有一颗螺丝，孩子站上去够柜子也不晃。`,
    },
  ],
  灯和蜡烛: [
    {
      name: '护眼台灯，写作业不刺眼',
      subtitle: '三档亮度，睡前那一档像月光',
      pictures: ['lamp', 'lamp-desk'],
      price: 129,
      original: 189,
      sold: 396,
      unit: '盏',
      services: ['两年保修'],
      detail: `光从侧上方来，作业本上没有手的影子。
灯头往下一按就灭，孩子睡着了，关灯不出一点声音。`,
    },
    {
      name: '桂花香薰蜡烛，今年最后一批',
      subtitle: '大豆蜡，能点四十个小时',
      pictures: ['candle', 'candle-bath'],
      price: 45,
      sold: 650,
      unit: '只',
      // Not sold any more.
      offShelf: true,
      detail: `桂花开一季，蜡烛做一季。今年的已经点完了，明年十月再见。`,
    },
  ],
  雨伞: [
    {
      name: '抗风长柄伞，大得能遮两个人',
      subtitle: '去接人的时候，带这一把',
      pictures: ['umbrella', 'umbrella-rain'],
      price: 59,
      original: 89,
      sold: 512,
      unit: '把',
      options: { 颜色: ['鸢尾紫', '芒果黄', '薄荷绿'] },
      optionPictures: ['umbrella-violet', 'umbrella-yellow', 'umbrella-green'],
      detail: `十根伞骨，六级风里不翻。伞面有一层荷叶一样的涂层，进门抖三下就干了。`,
    },
  ],
  收纳: [
    {
      name: '手编藤篮，买菜收纳都体面',
      subtitle: '编一只，要一个下午',
      pictures: ['basket', 'basket-bread'],
      price: 78,
      sold: 167,
      unit: '只',
      soldOut: true,
      detail: `编篮子的是7号楼的周伯，眼睛好的时候一天编两只，最近只编一只。
这一批卖完了，下一批月底有。`,
    },
  ],
};
