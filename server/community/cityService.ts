/*
 * Answers the list of places in town and the article about one of them. The places are put
 * together once on loading, from the texts here and the landmarks of the town's map, and both
 * requests read that array without a database.
 */
import * as v from 'valibot';
import { answerAll, Refusal } from '../base/answer';
import { paragraphs } from '../base/markup';
import { pageOf } from '../base/paging';
import { id, sizedPaging } from '../base/shapes';
import { landmarks } from '../town/town';
import { cityService, cityServices, type CityService } from '@/resources/community/cityService';

/** Articles about places in town; each headline is the name of a landmark on the map. */
const texts: [headline: string, picture: string, article: string][] = [
  [
    '滨江公园',
    'park',
    `沿江两公里的步道，一头是喷泉，一头是老摩天轮。清晨有人打太极，傍晚有人放风筝，孩子们喜欢的沙坑在东门旁边。
全天开放，喷泉每晚七点半开一场，周末下午三点加一场。
东门有厕所和直饮水，推婴儿车请走北侧的坡道。`,
  ],
  [
    '滨江图书馆',
    'library',
    `三层的老楼，木楼梯踩上去会响。一层是报刊和儿童区，二层借书，三层靠窗的自习桌总是最先坐满。
周二到周日九点到二十点开放，周一闭馆。凭身份证免押金办证，一次可以借八本。
还书箱在正门左边，闭馆时也能还。`,
  ],
  [
    '和平路菜市场',
    'food',
    `早上六点开门，七点最热闹。本地菜在东头，鱼摊在西头，中间的豆腐坊现做现卖，去晚了就只剩豆渣。
自带菜篮和饭盒，多数摊主会给您抹个零头。
市场后门有一排分类垃圾桶，剥下来的菜叶可以直接投进绿色的桶里。`,
  ],
  [
    '青年湖公园',
    'lake',
    `湖不大，绕一圈三公里，骑车的走外圈，走路的走内圈。春天看柳，夏天看荷，冬天湖面结冰时请不要下湖。
湖心岛可以露营，帐篷请在日落前收起来。
野鸭是这里的老住户，请不要喂它们面包。`,
  ],
  [
    '社区老年大学',
    'school',
    `书法、合唱、国画、手机摄影，一共十一门课，每学期报名一次，六十岁以上的居民免学费。
没报上名也可以旁听，后排常年留着十个座位。
每月最后一个周五下午是汇报演出，欢迎带着孙子孙女来捧场。`,
  ],
];

/**
 * Ids follow the order of `texts`, from 1. New places belong at the end, since inserting one
 * earlier would make existing links lead to other articles.
 */
const places = texts.map(([headline, picture, article], index): CityService => {
  // The names must match exactly. A headline without a landmark stops this module from loading,
  // because nothing can be taken out of `undefined`.
  const { address, longitude, latitude } = landmarks.find(({ name }) => name === headline)!;
  return {
    id: index + 1,
    headline,
    address,
    longitude,
    latitude,
    images: `/images/places/${picture}.png`,
    article: paragraphs(article),
  };
});

answerAll(cityServices, v.object(sizedPaging), ({ asked }) => pageOf(places, asked));

answerAll(cityService, v.object({ id: id() }), ({ asked }) => {
  const place = places.find(({ id }) => id === asked.id);
  // Ids outside 1 to 5 end here.
  if (!place) throw new Refusal('内容不存在', 404);
  return place;
});
