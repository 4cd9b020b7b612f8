import { computed, reactive, ref } from 'vue';
import { useAction } from '@/core/actions';
import { arrival, useData } from '@/core/data';
import { onPageShow, usePage } from '@/core/ownPage';
import { askPage, keepRecord } from '@/core/pages';
import { ask } from '@/core/request';
import { addresses, type Address } from '@/resources/account/address';
import { store } from '@/store';

/**
 * Where something goes: the entry that was chosen in the address book, as it stands there by now, or else the
 * default one. It outlives a reload, and the page before may have proposed it, as `addressId` in the page's record;
 * without that it begins as the `last` one.
 */
export function useAddressChoice(last?: number) {
  const page = usePage();
  const id = ref<number | undefined>(Object(page.record).addressId ?? last);
  onPageShow(() => id.value && keepRecord(page, { addressId: id.value }));
  const book = useData(async () => (store.user.isVisitor ? [] : ask(addresses)));
  const address = computed(
    () =>
      book.data?.find((entry) => entry.id === id.value) ??
      book.data?.find(({ acquiescent }) => acquiescent === '2'),
  );
  /** Opens the book, or the form for its first entry. */
  const choose = useAction(async () => {
    await arrival(book);
    if (book.state === 'failed') return book.reload();
    const page = book.data?.length ? 'address-list/address-list' : 'receiving-address/receiving-address';
    const chosen = await askPage<Address>(`pages/shop/${page}`, { isChoose: true });
    if (!chosen) return;
    id.value = chosen.id;
    // It may be newer than the book, which the page renews when it is come back to.
    book.data = [...(book.data ?? []).filter((entry) => entry.id !== chosen.id), chosen];
  });
  return reactive({ id, book, address, choose });
}
