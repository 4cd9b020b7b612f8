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
 * The delivery address of an order: the entry chosen from the address book in its current state, or the default one.
 * The choice survives a reload. At first it is `addressId` of the page record, which the page before may have set, or
 * else `last`.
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
  /** The message for a user who goes on without an address. */
  const missing = computed(() => (book.state === 'failed' ? '地址未能加载，请重试' : '请添加地址'));
  /** The text in place of a missing address, which a tap loads or chooses. */
  const instead = (empty: string) =>
    ({ loading: '', ready: empty, failed: '地址未能加载，点此重试' })[book.state];
  const askBook = useChoice<Address>(
    ({ route }) => route === BOOK || route === FORM,
    (chosen) => {
      id.value = chosen.id;
      // The address may be newer than the loaded book, which reloads only when the page comes back to the front.
      book.data = [...(book.data ?? []).filter((entry) => entry.id !== chosen.id), chosen];
    },
  );
  /** Opens the address book, or the form for a new address if the book is empty. */
  const choose = useAction(async () => {
    await whenLoaded(book);
    if (book.state === 'failed') return book.reload();
    await askBook(book.data?.length ? BOOK : FORM, { isChoose: true });
  });
  return reactive({ id, book, address, missing, instead, choose });
}
