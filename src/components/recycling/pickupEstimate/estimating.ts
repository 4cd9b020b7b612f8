import { reactive, ref, watch } from 'vue';
import { ask } from '@/core/request';
import { averagePrice, bandWeight, estimatedYuan, type WeightBand } from '@/resources/recycling/pickup';

/** The average value of a weight range of a category, in yuan. */
const askEstimate = async (classifyCode: string, kilo: string) =>
  estimatedYuan(await ask(averagePrice, { classifyCode, kilo: bandWeight(kilo) }));

/**
 * The chosen weight range, and its estimated price in a category of recyclables: 0 if there is no estimate, undefined
 * before both are chosen.
 */
export function useEstimate(classifyCode: () => string | undefined) {
  const band = ref<WeightBand>();
  const price = ref<number>();
  let latest: Promise<number> | undefined;

  watch([classifyCode, band], async ([code, weighed]) => {
    if (!code || !weighed) return;
    const request = askEstimate(code, weighed.kilo).catch(() => 0);
    latest = request;
    const yuan = await request;
    if (request === latest) price.value = yuan;
  });

  return reactive({
    band,
    price,
    /** Waits for the price of the latest choice. */
    final: async () => (await latest) ?? 0,
  });
}
