import { computed, reactive, ref, watch } from 'vue';
import { useAction } from '@/core/actions';
import { useChoice } from '@/core/choice';
import { whenLoaded, useData } from '@/core/data';
import { usePage } from '@/core/ownPage';
import { keepRecord } from '@/core/pages';
import { ask } from '@/core/request';
import { addresses, type Address } from '@/resources/account/address';
import { store } from '@/store';

/** The pages of the address book, and of the form for an address. */
const BOOK = 'pages/shop/address-list/address-list';
const FORM = 'pages/shop/receiving-address/receiving-address';

/**
 * The address for an order or a pickup, which the user chooses from the address book. The choice survives a reload.
 *
 * At first it is the address whose id the page before has passed in the page record (`addressId`), or else the one with
 * the id `lastUsedId`. Without either of them, or if that address was deleted, it is the user's default address.
 */
export function useAddressChoice(lastUsedId?: number) {
  const page = usePage();
  // `Object`: the page may have no record.
  const id = ref<number | undefined>(Object(page.record).addressId ?? lastUsedId);
  watch(id, (addressId) => addressId && keepRecord(page, { addressId }), { immediate: true });
  const book = useData(async () => (store.user.isVisitor ? [] : ask(addresses)));
  const isDefault = ({ acquiescent }: Address) => acquiescent === '2';
  const address = computed(
    () => book.data?.find((entry) => entry.id === id.value) ?? book.data?.find(isDefault),
  );
  /** The message for a user who goes on without an address. */
  const missing = computed(() => (book.state === 'failed' ? '地址未能加载，请重试' : '请添加地址'));
  /** The text that shows in place of a missing address: `empty`, unless the address book is loading or has failed. */
  const textWithoutAddress = (empty: string) =>
    ({ loading: '', ready: empty, failed: '地址未能加载，点此重试' })[book.state];
  const askBook = useChoice<Address>(
    // The choice comes from one of these two pages.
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
  return reactive({ id, book, address, missing, textWithoutAddress, choose });
}
