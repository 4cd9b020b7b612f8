import { computed, reactive, ref } from 'vue';
import { useAction } from '@/core/actions';
import { useData } from '@/core/data';
import { askPage } from '@/core/pages';
import { ask } from '@/core/request';
import { addresses, type Address } from '@/resources/account/address';

/**
 * Where something goes: the entry that was chosen in the address book, as it stands there by now, or else the
 * default one. `first` is the id of one chosen before.
 */
export function useAddressChoice(first?: number) {
  const id = ref(first);
  const book = useData(() => ask(addresses));
  const address = computed(
    () =>
      book.data?.find((entry) => entry.id === id.value) ??
      book.data?.find(({ acquiescent }) => acquiescent === '2'),
  );
  /** Opens the book, or the form for its first entry. */
  const choose = useAction(async () => {
    const page = book.data?.length ? 'address-list/address-list' : 'receiving-address/receiving-address';
    const chosen = await askPage<Address>(`pages/shop/${page}`, { isChoose: true });
    if (!chosen) return;
    id.value = chosen.id;
    await book.reload();
  });
  return reactive({ id, book, address, choose });
}
