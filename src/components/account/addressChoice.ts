import { computed, reactive, ref, watch } from 'vue';
import { useAction } from '@/core/actions';
import { useChoice } from '@/core/choice';
import { whenLoaded, useData } from '@/core/data';
import { usePage } from '@/core/ownPage';
import { keepRecord } from '@/core/pages';
import { ask } from '@/core/request';
import { addresses, type Address } from '@/resources/account/address';
import { store } from '@/store';

const BOOK = 'pages/shop/address-list/address-list';
const FORM = 'pages/shop/receiving-address/receiving-address';

/**
 * Where something goes: the entry that was chosen in the address book, as it stands there by now, or else the
 * default one. It outlives a reload, and the page before may have proposed it, as `addressId` in the page's record;
 * without that it begins as the `last` one.
 */
export function useAddressChoice(last?: number) {
  const page = usePage();
  const id = ref<number | undefined>(Object(page.record).addressId ?? last);
  watch(id, (addressId) => addressId && keepRecord(page, { addressId }), { immediate: true });
  const book = useData(async () => (store.user.isVisitor ? [] : ask(addresses)));
  const address = computed(
    () =>
      book.data?.find((entry) => entry.id === id.value) ??
      book.data?.find(({ acquiescent }) => acquiescent === '2'),
  );
  /** What stands in the way of whoever goes on without one. */
  const missing = computed(() => (book.state === 'failed' ? '地址未能加载，请重试' : '请添加地址'));
  /** What stands in its place as long as there is none; a tap loads or chooses one. */
  const instead = (empty: string) =>
    ({ loading: '', ready: empty, failed: '地址未能加载，点此重试' })[book.state];
  const askBook = useChoice<Address>(
    ({ route }) => route === BOOK || route === FORM,
    (chosen) => {
      id.value = chosen.id;
      // It may be newer than the book, which the page renews when it is come back to.
      book.data = [...(book.data ?? []).filter((entry) => entry.id !== chosen.id), chosen];
    },
  );
  /** Opens the book, or the form for its first entry. */
  const choose = useAction(async () => {
    await whenLoaded(book);
    if (book.state === 'failed') return book.reload();
    await askBook(book.data?.length ? BOOK : FORM, { isChoose: true });
  });
  return reactive({ id, book, address, missing, instead, choose });
}
