import { onBeforeUnmount, reactive, ref } from 'vue';
import { showLoading, showToast } from '@/core/dialogs';
import { onPageHide } from '@/core/ownPage';
import { ask } from '@/core/request';
import { phone } from '@/phone';
import { shrinkPhoto } from '@/phone/photos';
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

/** Options in which the pages differ. */
interface Options {
  /** Asks for the microphone ("录音") or the camera ("拍照"), and answers whether the app may use it. */
  isshowOpen?: (what: string) => Promise<boolean>;
  /** Milliseconds after which listening ends by itself. */
  timeout?: number;
  /** No item has the name that was searched for. */
  onNothing: (reason: string) => void;
  onSpeechError?: (error: SpeechError) => void;
  onFound?: (best: SortingEntry) => void;
}

/** Finds out how an item is sorted: by its name, by voice or by photo. */
export function useRecognition({ isshowOpen, timeout, onNothing, onSpeechError, onFound }: Options) {
  const searchValue = ref('');
  /** Results, best match first; its name also fills the search box. */
  const searchValueList = ref<SortingEntry[]>([]);
  /** The text that was last searched for, or filled in by a result. */
  let handledText = '';
  let searchCount = 0;

  let hideLoading = () => {};
  function showSearching() {
    hideLoading();
    hideLoading = showLoading();
  }

  /** Runs a search, and takes its results unless the user has typed or searched again since. */
  async function find(question: () => Promise<Recognition>) {
    const mine = ++searchCount;
    const before = (handledText = searchValue.value);
    showSearching();
    try {
      const answer = await question();
      if (mine !== searchCount || searchValue.value !== before) return;
      searchValueList.value = answer.entries;
      const [best] = answer.entries;
      if (best) searchValue.value = handledText = best.name;
      else if (answer.code === 200) tell(FAILED);
      return answer;
    } catch (error) {
      if (mine === searchCount) reportActionError(error);
    } finally {
      if (mine === searchCount) hideLoading();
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

  /** Called when the search box loses focus: searches for text that the user has changed. */
  function leaveSearch() {
    if (searchValue.value.trim() && searchValue.value !== handledText) void searchRubbish();
  }

  /** Empties the search, and ignores pending answers. */
  function clearSearch() {
    searchCount++;
    hideLoading();
    searchValue.value = handledText = '';
    searchValueList.value = [];
  }

  async function recognise(photo: string) {
    const answer = await find(async () =>
      seenEntries(await ask(recognisePhoto, { file: await shrinkPhoto(photo) })),
    );
    if (!answer) return;
    if (answer.code !== 200) tell(answer.msg || FAILED);
    else if (answer.entries[0]) onFound?.(answer.entries[0]);
  }
  const searchByPhoto = useAction(async () => {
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

  function cancelSpeech() {
    if (!press) return;
    press.dropped.abort();
    press = undefined;
    isSpeaking.value = false;
    hideLoading();
  }

  /** The pending question for the microphone: users may press the button again meanwhile. */
  let permission: Promise<boolean> | undefined;

  async function startSpeaking() {
    cancelSpeech();
    const mine = (press = { released: new AbortController(), dropped: new AbortController() });
    permission ??= isshowOpen?.('录音').finally(() => (permission = undefined));
    if ((await permission) === false) return;
    // The user has released the button while the phone asked.
    if (mine !== press) return;
    isSpeaking.value = true;
    speakErr.value = false;
    void phone.vibrate();
    try {
      const signals = { released: mine.released.signal, dropped: mine.dropped.signal };
      const words = await phone.listen({ ...speech, timeout }, signals);
      if (mine !== press) return;
      voiceShown.value = false;
      cancelSpeech();
      if (!words) return;
      searchValue.value = words;
      await searchRubbish();
    } catch (error) {
      if (mine !== press) return;
      cancelSpeech();
      speakErr.value = true;
      if (!voiceShown.value) tell(FAILED);
      onSpeechError?.(error as SpeechError);
    }
  }

  /** Ends the recording. The search starts once the last words are recognised. */
  function stopSpeaking() {
    if (!isSpeaking.value) return cancelSpeech();
    void phone.vibrate();
    isSpeaking.value = false;
    voiceShown.value = false;
    showSearching();
    press?.released.abort();
  }

  onPageHide(cancelSpeech);
  onBeforeUnmount(() => {
    cancelSpeech();
    clearSearch();
  });

  return reactive({
    searchValue,
    searchValueList,
    searchRubbish,
    leaveSearch,
    clearSearch,
    chooseIMG: searchByPhoto.run,
    voiceShown,
    isSpeaking,
    speakErr,
    openVoice,
    startSpeaking,
    stopSpeaking,
  });
}
