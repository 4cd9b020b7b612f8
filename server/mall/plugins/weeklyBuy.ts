import * as v from 'valibot';
import { deliveriesOf, type DeliveryRow } from '../orders/delivery';
import { orderOf, type OrderRow } from '../orders/orderRecords';
import { receiveDelivery } from '../orders/orderSteps';
import { parcelsOfDelivery } from '../orders/parcel';
import { join } from '../plugins';
import { all, type SaidOfOrder } from '../sale';
import { answer } from '../../base/answer';
import { id } from '../../base/shapes';
import { timeChange } from '@/resources/base/format';
import { confirmPeriod, type Period, type WeeklyBuy } from '@/resources/mall/plugins/weeklyBuy';

function periodOf({ id, number, day, is_send }: DeliveryRow): Period {
  const [parcel] = parcelsOfDelivery(id);
  return {
    ...{ week_number: number, is_send, is_delay: 0, send_time: day },
    ...(parcel && {
      express: {
        ...{ express: parcel.express, express_no: parcel.express_no, send_type: parcel.send_type },
        ...{ city_name: parcel.city_name, city_mobile: parcel.city_mobile },
        created_at: timeChange(parcel.sent),
      },
    }),
  };
}

/** An order tells how each of its deliveries stands now. */
function says({ id, plugin_data }: OrderRow): SaidOfOrder {
  const { extra } = JSON.parse(plugin_data) as { extra: { weekly_buy: WeeklyBuy } };
  const all = deliveriesOf(id);
  const now = all.findLast(({ is_send }) => is_send) ?? all[0]!;
  const next = all.find(({ is_send }) => !is_send) ?? now;
  return {
    extra: {
      weekly_buy: {
        ...{ ...extra.weekly_buy, send_time: next.day, express_list: all.map(periodOf) },
        now_express: { week_number: now.number, is_send: now.is_send, is_confirm: now.is_confirm },
      },
    },
  };
}

join({ sale: { sign: 'weekly_buy', counts: all, offer: (wanted) => wanted.map(() => undefined), says } });

answer(confirmPeriod, v.object({ order_id: id(), week_number: id() }), ({ asked, user }) =>
  receiveDelivery(orderOf(user, asked.order_id), asked.week_number),
);
