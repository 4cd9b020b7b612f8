import { openPage } from '@/core/pages';
import type { Activity } from '@/resources/community/activity';
import { requireLogin } from '@/session/required';
import { store } from '@/store';

// The store `signUpData` has a single field of the same name: the activity for the sign-up form.

/** Opens the page of an activity, and stores the activity for the sign-up form. */
export function openActivity(activity: Activity) {
  store.signUpData.signUpData = activity;
  return openPage('pages/activity/detail/detail', { activityId: activity.id });
}

/** Opens the form to sign up for an activity. Visitors first have to log in. */
export function signUpFor(activity: Activity) {
  requireLogin();
  store.signUpData.signUpData = activity;
  return openPage('subpack/Registration-activities/Registration-activities', { id: activity.id });
}
