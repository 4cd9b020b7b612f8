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

/** A form that was sent, with its idempotency key: sent again with the same key, it is still saved only once. */
interface Submission {
  key: string;
  form: GoodsForm;
}
/** A copy that doesn't change while the user goes on typing. */
const copyOf = (form: GoodsForm): GoodsForm => JSON.parse(JSON.stringify(form));

/**
 * Loads and saves the goods that an office edits; `id` is 0 for new goods. The phone stores two things until the server
 * has saved them:
 *
 * - The user's input, after each change.
 * - The last submission, while its answer is missing. `load` asks the server whether it has saved that submission.
 */
export function useDraft(mch_id: number, id: number) {
  const storageKey = `goodsForm ${mch_id} ${id}`;
  /** The last submission, if its answer is missing. */
  let unanswered = (getStorageSync(`${storageKey} sent`) || undefined) as Submission | undefined;
  /** Stores a submission before it is sent, as its answer may get lost. */
  function storeUnanswered(submission: Submission) {
    unanswered = submission;
    setStorageSync(`${storageKey} sent`, submission);
  }
  /** Called once it is known whether the server has saved the submission. */
  function forgetUnanswered() {
    unanswered = undefined;
    removeStorageSync(`${storageKey} sent`);
  }

  /** Unsaved input from an earlier visit: restored, or outdated as the goods have been changed elsewhere since. */
  const earlier = ref<'' | 'restored' | 'outdated'>('');
  /**
   * Loads the goods, and applies the stored input to them:
   *
   * - If the unanswered submission was saved, and the user has typed nothing since, the input is dropped.
   * - If that submission was saved, and the user has typed more, the later changes are kept (not for new goods).
   * - In all other cases the input is restored, unless the goods have been changed elsewhere since.
   */
  async function load() {
    /** The form of the unanswered submission, if the server has saved it all the same. */
    const saved = unanswered && (await wasProcessed(unanswered.key)) ? unanswered.form : undefined;
    const current = completeForm(await askOffice(mch_id, goodsToEdit, { id }));
    /** The stored input. */
    let typed = (getStorageSync(storageKey) || undefined) as GoodsForm | undefined;
    // New goods were created, but the user has typed more since: then `save` still has to tell them.
    const mustTellUser = !id && saved && typed && !isSameForm(typed, saved);
    if (saved && !mustTellUser) forgetUnanswered();
    if (saved && typed) {
      if (isSameForm(typed, saved)) {
        typed = undefined;
        removeStorageSync(storageKey);
        showToast({ title: '上次的修改已经保存成功' });
      } else if (id && current.edition === saved.edition + 1) {
        // Each time that the goods are saved, they get a new `edition`. Nobody else has saved them since: keep
        // what the user has typed after the submission.
        typed = applyLaterInput(typed, saved, current);
        setStorageSync(storageKey, typed);
      }
    }
    const isUpToDate = typed?.edition === current.edition;
    earlier.value = typed ? (isUpToDate ? 'restored' : 'outdated') : '';
    // `applyDraft` counts changes of the stock from the current one: pieces may have been sold since.
    return reactive(typed && isUpToDate ? applyDraft(typed, current) : current);
  }
  const goods = useData(
    async () => {
      const loaded = await load();
      // The user is told only once that the input is lost.
      if (earlier.value === 'outdated') removeStorageSync(storageKey);
      return loaded;
    },
    // A reload would overwrite the input.
    { renew: false },
  );
  watch(
    () => goods.data,
    // Only input changes the same record; loading replaces it.
    (form, before) => form && form === before && setStorageSync(storageKey, toRaw(form)),
    { deep: true },
  );
  // `set` changes the fields of the loaded record, and doesn't replace it: so the input is stored (above).
  const form = computed({ get: () => goods.data!, set: (fields) => Object.assign(goods.data!, fields) });

  /**
   * Called before new goods are sent again, as they must not be created twice. If the server can't tell whether it has
   * created them, `checkBeforeResend` asks the user whether to go on. If it has created them, and the user has changed
   * the form since, saving ends with a message; after that, the user can create further goods with this form.
   */
  async function checkNewGoods(earlierSubmission: Submission) {
    const isCreated = await checkBeforeResend(earlierSubmission.key);
    if (isCreated && !isSameForm(earlierSubmission.form, form.value)) {
      forgetUnanswered();
      throw new AlreadySubmitted();
    }
  }
  /**
   * Called if the user has changed the form of existing goods since the unanswered submission: loads what the server
   * has saved of it, and applies the later input to that.
   */
  async function applyInputToSavedGoods() {
    // Not `goods.reload()`: if the goods have been changed elsewhere, the form keeps the input.
    const reloaded = await load();
    if (earlier.value === 'outdated') refuse('商品刚刚在别处改过，请重新打开再修改');
    goods.data = reloaded;
  }

  return {
    goods,
    form,
    earlier,

    /** Discards unsaved input, and shows the goods as they were last saved. */
    async throwAway() {
      removeStorageSync(storageKey);
      await goods.reload();
    },

    /** Saves the form, but only once, even if the answer to an earlier attempt was lost. */
    async save() {
      if (unanswered && !id) await checkNewGoods(unanswered);
      else if (unanswered && !isSameForm(unanswered.form, form.value)) await applyInputToSavedGoods();
      // The same input is sent with the same key, so that the server saves it only once.
      const isResend = unanswered && isSameForm(unanswered.form, form.value);
      const submission = isResend ? unanswered! : { key: randomKey(), form: copyOf(form.value) };
      storeUnanswered(submission);
      try {
        await askOffice(mch_id, saveGoods, { id, form: formToSend(submission.form), key: submission.key });
      } catch (error) {
        // Keeps the submission if the server may have saved it, now or at an earlier attempt.
        if (isSurelyUnprocessed(error, Boolean(isResend))) forgetUnanswered();
        throw error;
      }
      forgetUnanswered();
      removeStorageSync(storageKey);
    },
  };
}
