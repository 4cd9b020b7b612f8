import { mall } from '../base/call';
import { amountOf } from '../base/format';

/** Why a code can't ask for a sum; an empty one leaves it to the customer. */
export const sumFault = (typed: string) =>
  !typed.trim() || amountOf(typed) ? undefined : '请输入正确的金额，大于0，最多两位小数';

/** The picture of the code that hangs at a counter: whoever scans it pays there. */
export const shopCode = mall<
  { price: string; is_clerk_enter: 0 | 1 },
  { qr_code: { file_path: string; /** Of the store that is paid. */ name: string } }
>('scan_code_pay.qr_code');
