import { ask } from '@/core/request';
import type { OfficeCall } from '@/resources/office/call';

/** Asks for the office that somebody works in: that of a shop, or with 0 the mall's own. */
export const askOffice = <Asked, Told>(mch_id: number, call: OfficeCall<Asked, Told>, asked?: Asked) =>
  mch_id
    ? ask(call.shop, { ...asked, mch_id } as Asked & { mch_id: number })
    : ask(call.mall, asked as Asked);
