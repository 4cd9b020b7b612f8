import { own } from './call';

/** A picture in a carousel, at the top of a page or within it. */
export interface Banner {
  /** Relative to the own server's root, or a whole address. */
  imgUrl: string;
  /** Another picture: the recycling tab passes it on to the page that a banner opens. */
  img?: string;
  /** The link's target; `linkType` tells its kind: 0 a web address, 1 goods, 2 an activity. */
  link: string;
  linkType: number;
}

/**
 * The banners of a place in the app (`typeId`), such as 1 for the home tab; `server/base/banner.ts` lists all places.
 * Ask for banners with `quiet`: if they can't be loaded, a page just has none.
 */
export const bannersAt = own<{ typeId: number }, { list: Banner[] }>('/carousel/get');
