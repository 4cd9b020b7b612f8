import { reactive, ref, watch } from 'vue';
import { estimate, type WeightBand } from '@/resources/recycling/pickup';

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
