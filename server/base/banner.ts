import * as v from 'valibot';
import { answerAll } from './answer';
import { id } from './shapes';
import { bannersAt, type Banner } from '@/resources/base/banner';

/** Banners outside of the home tab. Their links don't matter: a tap does nothing, or opens the same page for all. */
const slides = (...names: string[]): Banner[] =>
  names.map((name, index) => ({
    imgUrl: `/images/banners/${name}.png`,
    link: String(index + 1),
    linkType: 0,
  }));

/** Where the home tab's banners lead: `linkType` 0 is a web address, 1 goods, 2 an activity, each by its id. */
const homeLinks: Pick<Banner, 'link' | 'linkType'>[] = [
  { link: '/service/sorting', linkType: 0 },
  // The demo data has the reading club as activity 1, and the recycling day as activity 2.
  { link: '1', linkType: 2 },
  { link: '2', linkType: 2 },
];
/** The home tab's last banner, which leads to goods of the older points shop. */
const pointsGoodsBanner = { imgUrl: '/images/banners/mall-1.png', link: '3', linkType: 1 };

/** Banners by their place in the app (`typeId`). */
const banners: Record<number, Banner[]> = {
  // The home tab.
  1: homeLinks
    .map((link, index) => ({ imgUrl: `/images/banners/home-${index + 1}.png`, ...link }))
    .concat(pointsGoodsBanner),
  // The storefront's home.
  3: slides('shop-1', 'shop-2', 'shop-3'),
  // The older start page of recycling, and the storefront's page of brands below its heading.
  5: slides('partner-1', 'partner-2'),
  // The heading of the storefront's page of brands.
  6: slides('brands'),
  // The storefront's page for new neighbours.
  7: slides('welcome'),
  // The list of activities.
  8: slides('activity-1', 'activity-2', 'activity-3'),
  // The newer start page of recycling.
  9: slides('partner-1', 'partner-2', 'partner-3'),
};

answerAll(bannersAt, v.object({ typeId: id() }), ({ asked }) => ({ list: banners[asked.typeId] ?? [] }));
