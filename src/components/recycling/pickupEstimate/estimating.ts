import { reactive, ref, watch } from 'vue';
import { ask } from '@/core/request';
import { averagePrice, bandWeight, estimatedYuan, type WeightBand } from '@/resources/recycling/pickup';

/** What a band of a category is worth on average. */
const estimate = async (classifyCode: string, kilo: string) =>
  estimatedYuan(await ask(averagePrice, { classifyCode, kilo: bandWeight(kilo) }));

/**
 * The chosen band, and what it is worth, about, in the category of what has been chosen: 0 when nobody can say,
 * undefined before there is anything to ask for.
 */
export function useEstimate(classifyCode: () => string | undefined) {
  const band = ref<WeightBand>();
  const price = ref<number>();
  let last: Promise<number> | undefined;

  watch([classifyCode, band], async ([code, weighed]) => {
    if (!code || !weighed) return;
    const mine = estimate(code, weighed.kilo).catch(() => 0);
    last = mine;
    const worth = await mine;
    if (mine === last) price.value = worth;
  });

  return reactive({
    band,
    price,
    /** The price once its answer is there. */
    final: async () => (await last) ?? 0,
  });
}
