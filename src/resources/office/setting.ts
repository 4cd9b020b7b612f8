import { officeCall } from './call';
import { phoneReg } from '../base/checks';
import { dateText } from '../base/format';
import type { Opening } from '../mall/pages/shop';

/** The settings of a shop; the mall's office only has `service_mobile` and `closed_until`. */
export interface ShopSetting {
  /** The shop's logo. */
  cover_url: string;
  name: string;
  description: string;
  /** The account for customers in the chat app. */
  wechat: string;
  service_mobile: string;
  /** The day on which the shop reopens; empty if it isn't closed for several days. */
  closed_until: string;
}

/** The maximum length of each text, here and in the application for a new shop. */
export const MAX_LENGTHS = { name: 20, description: 40, wechat: 30, service_mobile: 20 };

/** The defaults of a new shop. */
export const newShop = {
  /**
   * The freight in cents, and the order amount from which it is free: by a courier company, or for goods that are
   * picked up at the store (`offline`).
   */
  ways: { express: { freight: 8_00, free: 59_00 }, offline: { freight: 0, free: 0 } },
  /** The number of text messages about new orders that the shop can get. */
  reminders: 10,
};

/**
 * Whether a text is a shop's phone number. Besides an ordinary number it may be a hotline, "95588" or "400-810-1234".
 */
export const isShopNumber = (text: string) => {
  const digits = text.replace(/[\s-]/g, '');
  // The pattern accepts ordinary numbers with any spaces and hyphens, 400 and 800 numbers, and short ones of five to
  // eight digits.
  return phoneReg(text.trim()) || /^(1[3-9]\d{9}|0\d{9,15}|[48]00\d{7}|(1[0-2]|9\d)\d{3,6})$/.test(digits);
};

/** The error message of each setting. Settings that haven't changed since `before` aren't checked. */
export function settingFaults(now: ShopSetting, before?: ShopSetting) {
  const { name, service_mobile, closed_until } = now;
  const hasChanged = (key: keyof ShopSetting) => now[key] !== before?.[key];
  const isFutureDay = /^\d{4}(-\d\d){2}$/.test(closed_until) && closed_until > dateText(new Date());
  return {
    name: hasChanged('name') && !name.trim() && '请输入店铺名称',
    service_mobile: hasChanged('service_mobile') && !isShopNumber(service_mobile) && '请输入正确的联系电话',
    closed_until:
      hasChanged('closed_until') && closed_until && !isFutureDay ? '请选择今天以后的日期' : undefined,
  };
}

/** One range of the daily opening hours: start and end, such as "08:00:00" and "20:30:00". */
export interface OpenRange {
  value: Opening['hours'][number];
}

export const shopSetting = officeCall<unknown, { config: ShopSetting; list: OpenRange[] }>('config', {
  method: 'GET',
});
/** Changes the given settings. */
export const changeSetting = officeCall<Partial<ShopSetting>>('config');

/** The daily opening hours; without any the shop is open all day. */
export const openTime = officeCall<unknown, { list: OpenRange[] }>('open_time', { method: 'GET' });
export const changeOpenTime = officeCall<{ list: OpenRange[] }>('open_time');

/** The maximum number of ranges. */
export const MOST_RANGES = 3;

export const rangeText = ({ value }: OpenRange) => value.join('-');

const isTime = (text: string) => /^(([01]\d|2[0-3])(:[0-5]\d){2}|24:00:00)$/.test(text);

/** The error message for a list of opening hours. */
export function hoursFault(list: OpenRange[]) {
  const hours = list.map(({ value }) => value).sort();
  if (hours.length > MOST_RANGES) return `最多设置${MOST_RANGES}个时间段`;
  if (hours.some(([, until]) => until > '24:00:00')) return '结束时间最晚为24:00';
  if (!hours.flat().every(isTime)) return '请选择时间段';
  const wrongRange = hours.find(([from, until]) => from >= until);
  if (wrongRange) {
    const [from, until] = wrongRange;
    if (until === '00:00:00') return '营业到零点，结束时间请选24:00';
    return from === until ? '结束时间必须晚于起始时间' : '营业到第二天的，请分成两个时间段';
  }
  if (hours.some(([from], index) => index && from < hours[index - 1]![1])) return '营业时间段不能重叠';
}
