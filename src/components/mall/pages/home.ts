import { refuse } from '@/core/actions';
import { ask } from '@/core/request';
import { moduleShops } from '@/resources/mall/pages/shop';
import { pageTemplate, type DiyItem, type DiyPage } from '@/resources/mall/pages/template';
import { store } from '@/store';

/**
 * Loads a page of the mall by its id; 0 is the mall's home. `quiet`: the user isn't told of a lost network, as for a
 * page that is loaded before it is opened.
 */
export async function loadMallPage(page_id: number, quiet = false): Promise<DiyPage> {
  const { hasLocal, longitude, latitude } = store.userLocal;
  const position = hasLocal && { longitude, latitude };
  const page = await ask(pageTemplate, { page_id, ...position }, { quiet });
  // `true`: a retry can't succeed.
  if (!page.home_pages) refuse('页面不存在', true);
  if (page.type === 'diy') return page.home_pages;

  // Pages of another type only name their parts, all of which are lists of shops ("mch"): load the data of each part.
  // Here "mall" is the home, and "diy" any other page.
  const type = page_id ? 'diy' : 'mall';
  const loadModule = async ({ key }: { key: 'mch' }, index: number): Promise<DiyItem> => {
    // The call requires a position, but these lists show no distances: so it always gets 0 and 0.
    const asked = { type, key, page_id, index, longitude: 0, latitude: 0 } as const;
    return { id: key, data: { mch_list: await ask(moduleShops, asked, { quiet }) } };
  };
  const data = await Promise.all(page.home_pages.map(loadModule));
  return {
    id: page_id,
    title: store.mallConfig.mall.name || '商城',
    navs: [{ name: '', template: { data } }],
  };
}

/**
 * How `useData` stores the mall's home: under this key, and without a reload for ten minutes. If another user logs
 * in, it is reloaded sooner, as some prices and coupons are personal.
 */
export const HOME_CACHE = { stored: 'INDEX_MALL', age: 600_000 };
