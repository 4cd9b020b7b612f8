import type { Page } from '@/core/ownPage';
import { replacePage } from '@/core/pages';
import { ask } from '@/core/request';
import { myStations } from '@/resources/recycling/station';
import { store } from '@/store';

/**
 * The station that a page shows: the one in the page's address, else the one last worked on, else the owner's
 * first. An owner without a station is sent to the application.
 */
export async function heldStation(page: Page, id?: string) {
  const { recycleSite } = store;
  const all = await ask(myStations);
  const wanted = id ?? String(recycleSite.currentSite.id);
  const station = all.find((one) => String(one.id) === wanted) ?? all[0];
  if (station) recycleSite.currentSite = station;
  else if (page.shown) await replacePage(page, 'pages/recycle-bin/site-apply/site-apply');
  return station ?? null;
}
