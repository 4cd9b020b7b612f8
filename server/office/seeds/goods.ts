import { requestApproval } from '../goods';
import { findGoods } from '../../mall/goods/goods';
import { addToShelves } from '../../mall/seeds/fill';
import { run, table } from '../../base/database';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { approvals } from '@/resources/mall/goods/goods';

/** Fields of all goods below: they belong to the fruit shop (3), and aren't for sale. */
const common = { mch: 3, sold: 0, unit: '箱', services: ['坏果包赔'], offShelf: true as const };

/**
 * Adds goods of the fruit shop that aren't for sale: kept for later, waiting for the mall's approval, and refused. The
 * schema is empty, as they go into existing tables.
 */
table('', () => {
  const [, waiting, refused] = addToShelves({
    // The goods by their category in the mall; `shopCategories` are their categories in the shop.
    柑橘苹果: [
      {
        ...common,
        name: '过年的橙子 叶子也留着，腊月才开卖',
        shopCategories: ['柑橘香梨'],
        subtitle: '去年最后一箱，是排队买走的',
        pictures: ['oranges', 'oranges-cut'],
        price: 29.9,
        original: 39.9,
        options: { 重量: ['5斤装', '10斤装'], 包装: ['纸箱', '礼盒'] },
        surcharges: [0, 12.1, 25.1, 39.1], // the surcharge of each combination of options, in yuan
        soldOut: [3], // the index of the combination
        detail: `腊月二十以后才摘，那时候最甜。
礼盒里垫的是稻草，拆开就有年味。`,
      },
      {
        ...common,
        name: '冰糖炖梨 一盅，晚上喝正好',
        shopCategories: ['香梨'],
        pictures: ['pears-soup'],
        price: 16,
        unit: '盅',
        detail: '梨是下午削的，炖到筷子一夹就断。',
      },
      {
        ...common,
        name: '苹果派 六寸，刚出炉',
        shopCategories: ['苹果'],
        pictures: ['green-apples-pie'],
        price: 48,
        unit: '个',
        detail: '',
      },
    ],
  });
  const setApproval = (goods: number, approval: number) =>
    run('UPDATE mall_goods SET approval = ? WHERE id = ?', approval, goods);
  setApproval(waiting!, approvals.pending);
  // The simulated office of the mall only answers after a day.
  requestApproval(waiting!, timeChange(Date.now() + DAY));
  setApproval(refused!, approvals.refused);
  // Empties the stock of some goods that the shop does offer, so that it also has sold-out ones.
  const [chips] = findGoods('instr(name, ?) = 1', '烤椰子片');
  run('UPDATE mall_attrs SET stock = 0 WHERE goods = ?', chips!.id);
});
