import { onBeforeUnmount, reactive, ref } from 'vue';
import { showLoading, showToast } from '@/core/dialogs';
import { onPageHide } from '@/core/ownPage';
import { ask } from '@/core/request';
import { phone } from '@/phone';
import { smaller } from '@/phone/photos';
import type { SpeechError } from '@/phone/speech';
import { searchWords } from '@/resources/base/typed';
import {
  foundEntries,
  recognisePhoto,
  searchItems,
  seenEntries,
  withoutCategory,
  type Recognition,
  type SortingEntry,
} from '@/resources/recycling/sorting';
import { reportActionError, useAction } from '@/core/actions';

const FAILED = '识别失败请重试';
const speech = { engine: 'baidu', punctuation: false, continue: true, userInterface: false };
const tell = (title: string) => showToast({ title });

/** What the pages do in their own ways. */
interface Ways {
  /** Whether microphone or camera may be used. */
  isshowOpen?: (what: string) => Promise<boolean>;
  /** Milliseconds after which listening ends by itself. */
  timeout?: number;
  /** No item has the name that was searched for. */
  onNothing: (reason: string) => void;
  onSpeechError?: (error: SpeechError) => void;
  onFound?: (best: SortingEntry) => void;
}

/** Finds out how an item is sorted: by its name, by voice or by photo. */
export function useRecognition({ isshowOpen, timeout, onNothing, onSpeechError, onFound }: Ways) {
  const searchValue = ref('');
  /** What was found, the best match first; that one stands in the search box too. */
  const searchValueList = ref<SortingEntry[]>([]);
  /** The text that has been searched for, or found. */
  let settled = '';
  let asked = 0;

  let uncover = () => {};
  function showWaiting() {
    uncover();
    uncover = showLoading();
  }

  /** Only the last question counts, and none once the person types on. */
  async function find(question: () => Promise<Recognition>) {
    const mine = ++asked;
    const before = (settled = searchValue.value);
    showWaiting();
    try {
      const answer = await question();
      if (mine !== asked || searchValue.value !== before) return;
      searchValueList.value = answer.entries;
      const [best] = answer.entries;
      if (best) searchValue.value = settled = best.name;
      else if (answer.code === 200) tell(FAILED);
      return answer;
    } catch (error) {
      if (mine === asked) reportActionError(error);
    } finally {
      if (mine === asked) uncover();
    }
  }

  async function searchRubbish() {
    const answer = await find(async () =>
      foundEntries(await ask(searchItems, { rubbish: withoutCategory(searchWords(searchValue.value)) })),
    );
    if (!answer) return;
    if (answer.code !== 200) onNothing(answer.msg || FAILED);
    else if (answer.entries[0]) onFound?.(answer.entries[0]);
  }

  /** The person has left the search box. */
  function leaveSearch() {
    if (searchValue.value.trim() && searchValue.value !== settled) void searchRubbish();
  }

  /** Starts over; an answer that is still on its way counts no more. */
  function clearSearch() {
    asked++;
    uncover();
    searchValue.value = settled = '';
    searchValueList.value = [];
  }

  async function recognise(photo: string) {
    const answer = await find(async () =>
      seenEntries(await ask(recognisePhoto, { file: await smaller(photo) })),
    );
    if (!answer) return;
    if (answer.code !== 200) tell(answer.msg || FAILED);
    else if (answer.entries[0]) onFound?.(answer.entries[0]);
  }
  const photo = useAction(async () => {
    if (isshowOpen && !(await isshowOpen('拍照'))) return;
    await phone.pickPhotos({}, ([picked]) => recognise(picked!));
  });

  const voiceShown = ref(false);
  const isSpeaking = ref(false);
  const speakErr = ref(false);
  let press: { released: AbortController; dropped: AbortController } | undefined;

  function openVoice() {
    isSpeaking.value = speakErr.value = false;
    voiceShown.value = true;
  }

  function dropSpeech() {
    if (!press) return;
    press.dropped.abort();
    press = undefined;
    isSpeaking.value = false;
    uncover();
  }

  /** Whether the microphone may be used: people press again while that is being asked. */
  let isOpen: Promise<boolean> | undefined;

  async function startSpeaking() {
    dropSpeech();
    const mine = (press = { released: new AbortController(), dropped: new AbortController() });
    isOpen ??= isshowOpen?.('录音').finally(() => (isOpen = undefined));
    if ((await isOpen) === false) return;
    // The button was let go while the phone asked.
    if (mine !== press) return;
    isSpeaking.value = true;
    speakErr.value = false;
    void phone.vibrate();
    try {
      const signals = { released: mine.released.signal, dropped: mine.dropped.signal };
      const words = await phone.listen({ ...speech, timeout }, signals);
      if (mine !== press) return;
      voiceShown.value = false;
      dropSpeech();
      if (!words) return;
      searchValue.value = words;
      await searchRubbish();
    } catch (error) {
      if (mine !== press) return;
      dropSpeech();
      speakErr.value = true;
      if (!voiceShown.value) tell(FAILED);
      onSpeechError?.(error as SpeechError);
    }
  }

  /** The last words are still on their way, and are searched for when they are here. */
  function stopSpeaking() {
    if (!isSpeaking.value) return dropSpeech();
    void phone.vibrate();
    isSpeaking.value = false;
    voiceShown.value = false;
    showWaiting();
    press?.released.abort();
  }

  onPageHide(dropSpeech);
  onBeforeUnmount(() => {
    dropSpeech();
    clearSearch();
  });

  return reactive({
    searchValue,
    searchValueList,
    searchRubbish,
    leaveSearch,
    clearSearch,
    chooseIMG: photo.run,
    voiceShown,
    isSpeaking,
    speakErr,
    openVoice,
    startSpeaking,
    stopSpeaking,
  });
}
