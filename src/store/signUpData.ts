import { defineStore } from 'pinia';
import type { Activity } from '@/resources/community/activity';

/** The activity that the user has opened last, for the form to sign up for it. */
export const useSignUpData = defineStore('signUpData', {
  state: () => ({ signUpData: {} as Partial<Activity> }),
});
