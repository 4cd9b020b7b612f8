import { api } from '@/core/api';
import { JSON_BODY, request, type Answer } from '@/core/request';

/** A picture that turns at the top of a page or within it. */
export interface Banner {
  /** Relative to the own server's root, or a whole address. */
  imgUrl: string;
  img?: string;
  /** What it leads to; `linkType` says what that is: 0 a web address, 1 goods, 2 an activity. */
  link: string;
  linkType: number;
}

/** The banners of a place in the app. A page without them is whole, so nobody hears of a failure. */
export const banners = async (typeId: number) => {
  const url = api.advertising.getAdvertising;
  const { data } = await request<Answer<{ list: Banner[] }>>({
    ...{ url, data: { typeId }, header: JSON_BODY, quiet: true },
  });
  return data.list;
};
