import { computed, reactive, ref } from 'vue';
import { useAction } from '@/core/actions';
import { useData } from '@/core/data';
import { askPage, keepRecord, onPageShow, usePage } from '@/core/pages';
import { ask } from '@/core/request';
import { addresses, type Address } from '@/resources/account/address';
import { store } from '@/store';

/**
 * Where something goes: the entry that was chosen in the address book, as it stands there by now, or else the
 * default one. It outlives a reload, and the page before may have proposed it, as `addressId` in the page's record.
 */
export function useAddressChoice() {
  const page = usePage();
  const id = ref<number | undefined>(Object(page.record).addressId);
  onPageShow(() => id.value && keepRecord(page, { addressId: id.value }));
  const book = useData(async () => (store.user.isVisitor ? [] : ask(addresses)));
  const address = computed(
    () =>
      book.data?.find((entry) => entry.id === id.value) ??
      book.data?.find(({ acquiescent }) => acquiescent === '2'),
  );
  /** Opens the book, or the form for its first entry. */
  const choose = useAction(async () => {
    // Whoever is faster than the network.
    if (book.state === 'loading') await book.reload();
    if (book.state === 'failed') return book.reload();
    const page = book.data?.length ? 'address-list/address-list' : 'receiving-address/receiving-address';
    const chosen = await askPage<Address>(`pages/shop/${page}`, { isChoose: true });
    // The page renews the book when it is come back to.
    if (chosen) id.value = chosen.id;
  });
  return reactive({ id, book, address, choose });
}
