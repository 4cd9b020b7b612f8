import { computed, reactive, ref, toRaw, watch } from 'vue';
import { askOffice } from '@/components/office/office';
import { refuse } from '@/core/actions';
import { useData } from '@/core/data';
import { showToast } from '@/core/dialogs';
import { randomKey } from '@/core/idempotency';
import { checkBeforeResend, isSurelyUnprocessed, wasProcessed, AlreadySubmitted } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import {
  goodsToEdit,
  saveGoods,
  saysTheSame,
  takenUp,
  toSend,
  typedSince,
  wholeForm,
  type GoodsForm,
} from '@/resources/office/goods';

/** What was sent last, as long as nobody knows whether it has arrived; its key makes it arrive once. */
interface Sent {
  key: string;
  form: GoodsForm;
}
const copyOf = (now: GoodsForm): GoodsForm => JSON.parse(JSON.stringify(now));

/** Some goods as somebody changes them. What is typed waits on the phone until it is saved, whatever gets lost. */
export function useDraft(mch_id: number, id: number) {
  const kept = `goodsForm ${mch_id} ${id}`;
  let sent = (getStorageSync(`${kept} sent`) || undefined) as Sent | undefined;
  function remember(now?: Sent) {
    sent = now;
    if (now) setStorageSync(`${kept} sent`, now);
    else removeStorageSync(`${kept} sent`);
  }

  /** What was typed and not saved: it is taken up, or the goods have been changed elsewhere since. */
  const earlier = ref<'' | 'taken up' | 'outdated'>('');
  async function read() {
    const saved = sent && (await wasProcessed(sent.key)) ? sent.form : undefined;
    const now = wholeForm(await askOffice(mch_id, goodsToEdit, { id }));
    let typed = (getStorageSync(kept) || undefined) as GoodsForm | undefined;
    if (saved) remember();
    if (saved && typed) {
      if (saysTheSame(typed, saved)) {
        typed = undefined;
        removeStorageSync(kept);
        showToast({ title: '上次的修改已经保存成功' });
      } else if (id && now.edition === saved.edition + 1) {
        typed = typedSince(typed, saved, now);
        setStorageSync(kept, typed);
      }
    }
    const isNow = typed?.edition === now.edition;
    earlier.value = typed ? (isNow ? 'taken up' : 'outdated') : '';
    return reactive(typed && isNow ? takenUp(typed, now) : now);
  }
  const goods = useData(read, { renew: false });
  watch(
    () => goods.data,
    (now, before) => now && now === before && setStorageSync(kept, toRaw(now)),
    { deep: true },
  );
  const form = computed({ get: () => goods.data!, set: (now) => Object.assign(goods.data!, now) });

  return {
    goods,
    form,
    earlier,

    /** The goods are shown as they were saved last. */
    async throwAway() {
      removeStorageSync(kept);
      await goods.reload();
    },

    /** It is saved once, also where the answer to an earlier try got lost. */
    async save() {
      // New goods would be there twice.
      if (sent && !id) await checkBeforeResend(sent.key);
      if (sent && !saysTheSame(sent.form, form.value)) {
        // This changes what came of the earlier one, whose answer got lost.
        const now = await read();
        if (earlier.value === 'outdated') refuse('商品刚刚在别处改过，请重新打开再修改');
        goods.data = now;
        // New goods are there by now, and these would be others.
        if (!id && !sent) throw new AlreadySubmitted();
      }
      const again = sent && saysTheSame(sent.form, form.value);
      const now = again ? sent! : { key: randomKey(), form: copyOf(form.value) };
      remember(now);
      try {
        await askOffice(mch_id, saveGoods, { id, form: toSend(now.form), key: now.key });
      } catch (error) {
        if (isSurelyUnprocessed(error, Boolean(again))) remember();
        throw error;
      }
      remember();
      removeStorageSync(kept);
    },
  };
}
