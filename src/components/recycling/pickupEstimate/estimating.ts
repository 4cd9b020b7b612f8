import { reactive, ref, watch } from 'vue';
import { ask } from '@/core/request';
import { averagePrice, bandWeight, estimatedYuan, type WeightBand } from '@/resources/recycling/pickup';

/**
 * Asks the server for the average value, in yuan, of a weight range (`kilo`, "5-10kg") in a category of recyclables. The
 * server gets the range as a single number (`bandWeight`): 10 for "5-10kg".
 */
const askEstimate = async (classifyCode: string, kilo: string) =>
  estimatedYuan(await ask(averagePrice, { classifyCode, kilo: bandWeight(kilo) }));

/**
 * The chosen weight range, and its estimated price in a category of recyclables: 0 if there is no estimate, undefined
 * before both are chosen.
 */
export function useEstimate(classifyCode: () => string | undefined) {
  const band = ref<WeightBand>();
  const price = ref<number>();
  /** The last request: answers to earlier choices are ignored. */
  let latest: Promise<number> | undefined;

  watch([classifyCode, band], async ([code, chosenBand]) => {
    if (!code || !chosenBand) return;
    const request = askEstimate(code, chosenBand.kilo).catch(() => 0);
    latest = request;
    const yuan = await request;
    if (request === latest) price.value = yuan;
  });

  return reactive({
    band,
    price,
    /** Waits for the price of the latest choice. Resolves with 0 if nothing is chosen, or if there is no estimate. */
    final: async () => (await latest) ?? 0,
  });
}
