import { openPage } from '@/core/pages';
import type { Activity } from '@/resources/community/activity';
import { requireLogin } from '@/session/required';
import { store } from '@/store';

/** Shows an activity. It is the one that a sign-up would be for. */
export function openActivity(activity: Activity) {
  store.signUpData.signUpData = activity;
  return openPage('pages/activity/detail/detail', { activityId: activity.id });
}

/** Opens the form by which people sign up for an activity. */
export function signUpFor(activity: Activity) {
  requireLogin();
  store.signUpData.signUpData = activity;
  return openPage('subpack/Registration-activities/Registration-activities', { id: activity.id });
}
