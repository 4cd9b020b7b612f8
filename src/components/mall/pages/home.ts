import { refuse } from '@/core/actions';
import { ask } from '@/core/request';
import { moduleShops } from '@/resources/mall/pages/shop';
import { pageTemplate, type DiyItem, type DiyPage } from '@/resources/mall/pages/template';
import { store } from '@/store';

/** Loads a page of the mall by its id; 0 is the mall's home. */
export async function loadMallPage(page_id: number, quiet = false): Promise<DiyPage> {
  const { hasLocal, longitude, latitude } = store.userLocal;
  const place = hasLocal && { longitude, latitude };
  const page = await ask(pageTemplate, { page_id, ...place }, { quiet });
  if (!page.home_pages) refuse('页面不存在', true);
  if (page.type === 'diy') return page.home_pages;

  // Other pages only list their modules: load the data of each.
  const type = page_id ? 'diy' : 'mall';
  const loadModule = async ({ key }: { key: 'mch' }, index: number): Promise<DiyItem> => {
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

/** The mall's home is stored for ten minutes, for this user alone: some prices and coupons are personal. */
export const homeKeep = { stored: 'INDEX_MALL', age: 600_000 };
