/**
 * The user's choice on the page of the one-tap login: the mobile operator's token for the phone's number, or another
 * way to log in; undefined if the user has closed the page.
 */
export type OneTapChoice = { token: string } | 'password' | 'weixin' | undefined;

export const ONE_TAP_FAILED = '本机号码验证失败，请稍后重试';
