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
  isSameForm,
  applyDraft,
  formToSend,
  applyLaterInput,
  completeForm,
  type GoodsForm,
} from '@/resources/office/goods';

/** The last submission without an answer. With its idempotency key the server saves it only once. */
interface Sent {
  key: string;
  form: GoodsForm;
}
const copyOf = (form: GoodsForm): GoodsForm => JSON.parse(JSON.stringify(form));

/** The goods that an office edits. Unsaved input is stored on the phone until it is saved, also across reloads. */
export function useDraft(mch_id: number, id: number) {
  const storageKey = `goodsForm ${mch_id} ${id}`;
  let sent = (getStorageSync(`${storageKey} sent`) || undefined) as Sent | undefined;
  function storeSent(submission?: Sent) {
    sent = submission;
    if (submission) setStorageSync(`${storageKey} sent`, submission);
    else removeStorageSync(`${storageKey} sent`);
  }

  /** Unsaved input from an earlier visit: restored, or outdated as the goods have been changed elsewhere since. */
  const earlier = ref<'' | 'restored' | 'outdated'>('');
  async function load() {
    const saved = sent && (await wasProcessed(sent.key)) ? sent.form : undefined;
    const now = completeForm(await askOffice(mch_id, goodsToEdit, { id }));
    let typed = (getStorageSync(storageKey) || undefined) as GoodsForm | undefined;
    if (saved) storeSent();
    if (saved && typed) {
      if (isSameForm(typed, saved)) {
        typed = undefined;
        removeStorageSync(storageKey);
        showToast({ title: '上次的修改已经保存成功' });
      } else if (id && now.edition === saved.edition + 1) {
        typed = applyLaterInput(typed, saved, now);
        setStorageSync(storageKey, typed);
      }
    }
    const isCurrent = typed?.edition === now.edition;
    earlier.value = typed ? (isCurrent ? 'restored' : 'outdated') : '';
    return reactive(typed && isCurrent ? applyDraft(typed, now) : now);
  }
  const goods = useData(load, { renew: false });
  watch(
    () => goods.data,
    (now, before) => now && now === before && setStorageSync(storageKey, toRaw(now)),
    { deep: true },
  );
  const form = computed({ get: () => goods.data!, set: (now) => Object.assign(goods.data!, now) });

  return {
    goods,
    form,
    earlier,

    /** Discards unsaved input, and shows the goods as they were last saved. */
    async throwAway() {
      removeStorageSync(storageKey);
      await goods.reload();
    },

    /** Saves the form only once, even if the answer to an earlier attempt was lost. */
    async save() {
      // Otherwise new goods could be created twice.
      if (sent && !id) await checkBeforeResend(sent.key);
      if (sent && !isSameForm(sent.form, form.value)) {
        // The input has changed since the unanswered attempt: load what that one has saved.
        const now = await load();
        if (earlier.value === 'outdated') refuse('商品刚刚在别处改过，请重新打开再修改');
        goods.data = now;
        // The earlier attempt has created the new goods: saving would create them again.
        if (!id && !sent) throw new AlreadySubmitted();
      }
      const isResend = sent && isSameForm(sent.form, form.value);
      const submission = isResend ? sent! : { key: randomKey(), form: copyOf(form.value) };
      storeSent(submission);
      try {
        await askOffice(mch_id, saveGoods, { id, form: formToSend(submission.form), key: submission.key });
      } catch (error) {
        if (isSurelyUnprocessed(error, Boolean(isResend))) storeSent();
        throw error;
      }
      storeSent();
      removeStorageSync(storageKey);
    },
  };
}
