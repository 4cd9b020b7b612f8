import { defineStore } from 'pinia';
import type { Activity } from '@/resources/community/activity';

/** The activity that a list passes to its details page and to the sign-up form. */
export const useSignUpData = defineStore('signUpData', {
  state: () => ({ signUpData: {} as Partial<Activity> }),
});
