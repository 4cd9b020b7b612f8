/**
 * The user's choice: the operator's token for the phone's number, or another way to log in; undefined if they have
 * closed the page.
 */
export type OneTapChoice = { token: string } | 'password' | 'weixin' | undefined;

export const ONE_TAP_FAILED = '本机号码验证失败，请稍后重试';
