import { mall } from '../base/call';
import { readValue } from '../base/readValue';
import type { MallGoods } from './goods';

/** Whether the mall or one of its merchants is open. */
export interface ShopStatus {
  /** 0 stands for the mall itself. */
  mch_id: number;
  name: string;
  /** 2: closed. */
  is_open: number;
  /** When it opens again. */
  auto_open_text: string;
}

/** Who is asked: one merchant, or several as the JSON text of their ids, or the mall alone. */
export interface Asked {
  mch_id?: number | string;
  mch_list?: string;
}

export const idsOf = ({ mch_id, mch_list }: Asked): number[] | undefined => {
  if (Number(mch_id) > 0) return [Number(mch_id)];
  return readValue<(number | string)[]>(mch_list)?.map(Number);
};

/** The answer begins with the mall's own record, which counts only when the mall is among the asked. */
export function readStatus(records: ShopStatus[], asked: Asked) {
  const ids = idsOf(asked);
  const counted = !ids || ids.includes(0) ? records : records.slice(1);
  const one =
    Number(asked.mch_id) > 0 && counted.findLast((shop) => Number(shop.mch_id) === Number(asked.mch_id));
  const first = one || counted[0];
  if (!first) return;
  const status = { ...first };
  const closed = asked.mch_list ? counted.filter((shop) => shop.is_open === 2) : [];
  for (const { auto_open_text } of closed) {
    status.is_open = 2;
    status.auto_open_text ||= auto_open_text;
  }
  return { status, closed: closed.map((shop) => shop.name).join('、') };
}

/** The mall's own record, then those of the merchants that are asked for. */
export const mallStatus = mall<{ mch_id_list?: number[] }, ShopStatus[]>('index.status', { method: 'GET' });

/** A shop of the mall in a list, with some of what it sells. */
export interface ShopRecord extends Pick<ShopStatus, 'mch_id' | 'name' | 'is_open'> {
  page_url: string;
  goods: MallGoods[];
}

/** What a module shows on a page without a template, where it stands at `index`. */
export const moduleShops = mall<
  {
    /** "mall" for the mall's home, which is page 0. */
    type: 'mall' | 'diy';
    key: 'mch';
    page_id: number;
    index: number;
    longitude: number;
    latitude: number;
  },
  ShopRecord[]
>('index.extra', { method: 'GET' });
