import { defineStore } from 'pinia';
import type { Activity } from '@/resources/community/activity';

/** An activity sign-up on its way from one page to the next. */
export const useSignUpData = defineStore('signUpData', {
  state: () => ({ signUpData: {} as Partial<Activity> }),
});
