/** What a person chose: a token by which the operator vouches for their number, or another way to log in. */
export type OneTapChoice = { token: string } | 'password' | 'weixin' | undefined;

export const ONE_TAP_FAILED = '本机号码验证失败，请稍后重试';
