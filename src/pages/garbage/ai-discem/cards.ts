import { readValue } from '@/resources/base/readValue';
import { UNKNOWN } from '@/resources/recycling/sorting';

const folder = '/pages/garbage/image';

/**
 * The cards that tell how to throw items away, one for each category. `text` names the category, `gitudetext` is the
 * heading of the tips, and `arrdata` has the tips. The name `isshow` is fixed from outside.
 */
export const isshow = [
  {
    category: '可回收',
    text: '属于可回收垃圾',
    picture: `${folder}/ai-discem.png`,
    gitudetext: '可回收垃圾投放指导',
    arrdata: [
      '可回收物值适宜回收利用和资源化利用的生活废弃物。',
      '可以扔的有废弃物、塑料玻璃、金属和布料。',
      '我们要注意不能扔的有纸巾和测试纸由于水溶性太强不可回收。',
    ],
  },
  {
    category: '其他',
    text: '属于其他垃圾',
    picture: `${folder}/ai-discem1.png`,
    gitudetext: '其他垃圾投放指导',
    arrdata: [
      '其他垃圾指危害比较小，没有再次利用的价值的垃圾。',
      '可以扔的有砖瓦陶瓷、渣土、卫生巾废纸、纸巾及尘土、食品袋（盒）。',
      '我们要注意大棒骨“难腐蚀”，也属于“其他垃圾”，可以扔在这里。',
    ],
  },
  {
    category: '有害',
    text: '属于有害垃圾',
    picture: `${folder}/ai-discem2.png`,
    gitudetext: '有害垃圾投放指导',
    arrdata: [
      '有害垃圾指对人体健康或者自然环境造成直接或者潜在危害的生活废弃物。',
      '可以扔的有废电池、废日光灯、废水银温度计、过期药品。',
      '我们要注意的是有害垃圾需按照特殊正确的方法安全处理。',
    ],
  },
  {
    category: '厨余',
    text: '属于厨余垃圾',
    picture: `${folder}/ai-discem3.png`,
    gitudetext: '厨余垃圾投放指导',
    arrdata: [
      '厨余垃圾是指居民日常生活及食品加工单位供餐等活动中产生的垃圾。',
      '可以扔的有厨余残渣、食物残渣、骨头和骨头碎片，贝壳和蛋壳......。',
      '我们要注意不能扔的有动物垃圾，烟头木屑和灰尘，塑料袋.......。',
    ],
  },
];

export type GuideCard = Omit<(typeof isshow)[number], 'category'>;

/** An item as the address of its page describes it. */
interface SortedItem {
  /** The category, with or without brackets: "（有害）" */
  lajiType?: string;
  /** The item's own tips: a single one if `type` is "string", otherwise a JSON list. "null" if there are none. */
  text?: string;
  type?: string;
}

/** Returns what the page of an item shows: the card of its category, with the item's own tips. */
export function getAi({ lajiType = '', text = '', type }: SortedItem): GuideCard {
  const tips = text === 'null' ? '' : text;
  const card = isshow.find(({ category }) => lajiType.includes(category));
  if (!card && lajiType.includes(UNKNOWN)) {
    // No category, but maybe tips: they stand in the heading, under the picture for other waste.
    const gitudetext = parseList(tips)?.join('') ?? tips;
    return { text: UNKNOWN, picture: isshow[1]!.picture, gitudetext, arrdata: [] };
  }
  // Without a known category, the item counts as recyclable.
  const { category: _, arrdata: usualTips, ...texts } = card ?? isshow[0]!;
  // A single tip is added to those of the category; a list replaces them.
  if (type === 'string' && tips) return { ...texts, arrdata: [...usualTips, tips] };
  return { ...texts, arrdata: parseList(tips) ?? usualTips };
}

/** The texts of a JSON list; undefined if `text` isn't one. */
function parseList(text: string) {
  const list = readValue(text);
  return Array.isArray(list) ? list.map(String) : undefined;
}
