import '../../mall/plugins/weeklyBuy';
import { deliveryDays, rhythmText } from '@/resources/mall/plugins/weeklyBuyDays';
import { sign } from '../../mall/plugins/weeklyBuyPeriods';
import { planDeliveries } from '../../mall/deliveries';
import { addOrder, type OrderSeed, type SeedBuyer } from '../../mall/orders/orderSeeds';

/** The number of deliveries. */
const PERIODS = 4;

/** Adds an order with four weekly deliveries from the day `first` on, none of them sent yet. Answers the order's id. */
export function addWeekly(seed: Omit<OrderSeed, 'stage' | 'sign'>, first: string, buyer: SeedBuyer) {
  // `week_type` 1: every week. `month` is empty, as it has the days of monthly deliveries.
  const rhythm = { week_type: 1, month: [] as number[] } as const;
  // The day of the week, from 1 for Monday to 7 for Sunday.
  const week_key = new Date(`${first}T12:00`).getDay() || 7;
  // The texts and settings that pages show of such an order. If a delivery is postponed, another one is added at the
  // end: then only `week_number` grows. The days and the parcels are looked up for each answer, and empty here.
  const weekly_buy = {
    week_number: PERIODS,
    origin_week_number: PERIODS,
    // 1: freight is charged only once.
    freight_type: 1 as const,
    send_time: '',
    week_content: `共${PERIODS}期，按期送出。`,
    send_week: `${rhythmText(rhythm)}，共${PERIODS}期`,
    express_list: [],
  };
  // What the sale of weekly goods stores with an order.
  const pluginData = { rhythm, week_key, extra: { weekly_buy } };
  const order = addOrder({ ...seed, stage: 'paid', sign, pluginData }, buyer);
  planDeliveries(order, deliveryDays(rhythm, week_key, PERIODS, first));
  return order;
}
