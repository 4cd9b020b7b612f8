import { readValue } from '@/resources/base/readValue';
import { UNKNOWN } from '@/resources/recycling/sorting';

const folder = '/pages/garbage/image';

/** The guidance for each category. */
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

interface SortedItem {
  lajiType?: string;
  text?: string;
  type?: string;
}

/** The guidance for an item: that of its category, with the item's own tips. */
export function getAi({ lajiType = '', text = '', type }: SortedItem): GuideCard {
  const tips = text === 'null' ? '' : text;
  const card = isshow.find(({ category }) => lajiType.includes(category));
  if (!card && lajiType.includes(UNKNOWN)) {
    const gitudetext = listOf(tips)?.join('') ?? tips;
    return { text: UNKNOWN, picture: isshow[1]!.picture, gitudetext, arrdata: [] };
  }
  const { category: _, arrdata, ...shown } = card ?? isshow[0]!;
  if (type === 'string' && tips) return { ...shown, arrdata: [...arrdata, tips] };
  return { ...shown, arrdata: listOf(tips) ?? arrdata };
}

function listOf(text: string) {
  const list = readValue(text);
  return Array.isArray(list) ? list.map(String) : undefined;
}
