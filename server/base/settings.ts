import { resolve } from 'node:path';
import { DAY, MINUTE } from '@/resources/base/time';

const { env } = process;

export const settings = {
  port: Number(env.PORT ?? 5173),
  pointsPort: Number(env.POINTS_PORT ?? 9003),
  binPort: Number(env.BIN_PORT ?? 40001),
  host: env.HOST ?? '127.0.0.1',
  /** Where the servers keep their records and uploaded pictures. */
  dataDir: resolve(env.DATA_DIR ?? '.local'),
  demoPassword: env.DEMO_PASSWORD ?? 'demo1234',
  /** How long the back office takes to approve an application or to ship an order, and a smart bin for a step. */
  operatorDelay: Number(env.OPERATOR_DELAY_MS ?? 3000),
  /** After this time an unpaid order is closed. */
  orderClose: Number(env.ORDER_CLOSE_MS ?? 30 * MINUTE),
  /**
   * How long after its arrival a mall order can be returned. Also the time limit for confirming a receipt, and for
   * sending goods back.
   */
  afterSales: Number(env.AFTER_SALES_MS ?? 7 * DAY),
  /** After this time the unclaimed rest of a gift goes back to its sender. */
  giftBack: Number(env.GIFT_BACK_MS ?? 3 * DAY),
  /**
   * The address of the service that recognises what a photo shows; without one only the sample pictures are recognised.
   */
  recogniser: env.RECOGNISER_URL,
  /** A built app to serve; without it the app is served from its sources and reloads on save. */
  appDir: env.APP_DIR,
  /**
   * Whether the app has the workshop, which shows every shared widget: when served from its sources, and as the tests
   * build it.
   */
  widgets: !env.APP_DIR || Boolean(env.VITE_WIDGETS),
};
