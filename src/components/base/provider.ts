import { ref, watch } from 'vue';
import { usePage } from '@/core/ownPage';
import { keepRecord } from '@/core/pages';
import type { Provider } from '@/phone/payment';

/** The payment app that the user has chosen on this page. The choice survives a reload. */
export function useProvider() {
  const page = usePage();
  // The page's record may be undefined, which `Object` turns into an empty one.
  const provider = ref<Provider>(Object(page.record).provider ?? 'wxpay');
  watch(provider, (chosen) => keepRecord(page, { provider: chosen }));
  return provider;
}
