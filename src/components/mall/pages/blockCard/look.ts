import { rpx } from '@/core/units';

/** How the operator wants a text, as far as they have said so. */
export const textLook = (color?: string, size?: number | string) => ({ color, fontSize: size && rpx(size) });
