import { expect, test } from 'vitest';
import { applyLaterInput, newGoods, type GoodsForm } from './goods';

test('a deleted variant that returns keeps the stock that was saved meanwhile', () => {
  const [variant] = newGoods().attr;
  const goods = (edition: number, kind: object): GoodsForm => ({
    ...newGoods(),
    edition,
    attr: [{ ...variant!, id: 7, ...kind }],
  });
  // The stock went from 10 to 12; the server has saved it, but its answer was lost. Then the variant was deleted.
  const sent = goods(1, { stock: '12', had: 10 });
  const typed = { ...sent, attr: [], gone: sent.attr };
  const { gone } = applyLaterInput(typed, sent, goods(2, { stock: '12', had: 12 }));
  expect(gone).toMatchObject([{ stock: '12', had: 12 }]);
});
