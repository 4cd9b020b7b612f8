import type { Page } from '@/core/ownPage';
import { replacePage } from '@/core/pages';
import { ask } from '@/core/request';
import { myStations } from '@/resources/recycling/station';
import { store } from '@/store';

/**
 * Loads the station that a page of its owner is about: the one with the `id` from the page's address, else the one that
 * the owner has opened last, else the owner's first. For an owner without a station the answer is null, and the form to
 * open one replaces the page.
 */
export async function loadCurrentStation(page: Page, id?: string) {
  const { recycleSite } = store;
  const ownStations = await ask(myStations);
  const wantedId = id ?? String(recycleSite.currentSite.id);
  const station = ownStations.find((one) => String(one.id) === wantedId) ?? ownStations[0];
  if (station) recycleSite.currentSite = station;
  else if (page.shown) await replacePage(page, 'pages/recycle-bin/site-apply/site-apply');
  return station ?? null;
}
