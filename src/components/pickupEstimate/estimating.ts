import { reactive } from 'vue';
import { estimate } from '@/resources/pickup';

/** What the last asked band of a category is worth, about; 0 when nobody can say. */
export function useEstimate() {
  let last: Promise<number> | undefined;
  const worth = reactive({
    price: 0,
    async ask(classifyCode: string, kilo: string) {
      const mine = estimate(classifyCode, kilo).catch(() => 0);
      last = mine;
      const price = await mine;
      if (mine === last) worth.price = price;
    },
    /** The price once its answer is there. */
    final: async () => (await last) ?? worth.price,
  });
  return worth;
}
