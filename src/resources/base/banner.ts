import { own } from './call';

/** A picture that turns at the top of a page or within it. */
export interface Banner {
  /** Relative to the own server's root, or a whole address. */
  imgUrl: string;
  img?: string;
  /** What it leads to; `linkType` says what that is: 0 a web address, 1 goods, 2 an activity. */
  link: string;
  linkType: number;
}

/** The banners of a place in the app. A page without them is whole, so nobody need hear of a failure. */
export const bannersAt = own<{ typeId: number }, { list: Banner[] }>('/carousel/get');
