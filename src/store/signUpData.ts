import { defineStore } from 'pinia';

/** An activity sign-up on its way from one page to the next. */
export const useSignUpData = defineStore('signUpData', {
  state: () => ({ signUpData: {} as Record<string, unknown> }),
});
