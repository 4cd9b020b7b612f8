import { replacePage } from '@/core/pages';
import { myStations, type Station } from '@/resources/recycling/station';
import { store } from '@/store';

/**
 * The station that its owner works on. None is held after a reload and after the first application: then it
 * is the owner's first. Who has none is led to the application.
 */
export async function heldStation() {
  const { recycleSite } = store;
  if (!recycleSite.currentSite.id) {
    const siteList = await myStations();
    if (siteList.length) recycleSite.hold(siteList);
    else await replacePage('pages/recycle-bin/site-apply/site-apply');
  }
  return recycleSite.currentSite as Station;
}
