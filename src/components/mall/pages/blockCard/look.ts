import { rpx } from '@/core/units';

/** The style of a text, with the colour and size that the operator has set, if any. */
export const textLook = (color?: string, size?: number | string) => ({ color, fontSize: size && rpx(size) });
