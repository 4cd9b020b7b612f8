import * as v from 'valibot';
import { answerAll } from './answer';
import { id } from './shapes';
import { bannersAt, type Banner } from '@/resources/base/banner';

/** Banners outside of the home tab: a tap on these does nothing, so their links don't matter. */
const slides = (...names: string[]): Banner[] =>
  names.map((name, index) => ({
    imgUrl: `/images/banners/${name}.png`,
    link: String(index + 1),
    linkType: 0,
  }));

/** Where the home tab's banners lead: `linkType` 0 is a web address, 1 goods, 2 an activity. */
const home: Pick<Banner, 'link' | 'linkType'>[] = [
  { link: '/service/sorting', linkType: 0 },
  // The reading club is the first activity that there was, the recycling day the second.
  { link: '1', linkType: 2 },
  { link: '2', linkType: 2 },
];
/** Leads to goods in the older points shop. */
const pointsGoodsBanner = { imgUrl: '/images/banners/mall-1.png', link: '3', linkType: 1 };

/**
 * Banners by their place in the app (`typeId`): 1 is the home tab, 5 (also a page of brands) and 9 are the recycling
 * homes, 8 is the list of activities.
 */
const banners: Record<number, Banner[]> = {
  1: home
    .map((link, index) => ({ imgUrl: `/images/banners/home-${index + 1}.png`, ...link }))
    .concat(pointsGoodsBanner),
  // The storefront's home, its page of brands with a heading, and the one for new neighbours.
  3: slides('shop-1', 'shop-2', 'shop-3'),
  6: slides('brands'),
  7: slides('welcome'),
  5: slides('partner-1', 'partner-2'),
  8: slides('activity-1', 'activity-2', 'activity-3'),
  9: slides('partner-1', 'partner-2', 'partner-3'),
};

answerAll(bannersAt, v.object({ typeId: id() }), ({ asked }) => ({ list: banners[asked.typeId] ?? [] }));
