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
/** The server's code for results; with any other code, `msg` tells what went wrong. */
const HAS_RESULTS = 200;
/**
 * Options of the speech recognition. `continue`: goes on listening after a pause. `userInterface` false: the recogniser
 * shows no window of its own.
 */
const speech = { engine: 'baidu', punctuation: false, continue: true, userInterface: false };
const tell = (title: string) => showToast({ title });

/** What differs between the pages with this search. */
interface Options {
  /** Asks for the microphone ("录音") or the camera ("拍照"), and answers whether the app may use it. */
  isshowOpen?: (what: string) => Promise<boolean>;
  /** Milliseconds after which listening ends by itself. */
  timeout?: number;
  /** Called if no item has the name that was searched for; `reason` is the server's message. */
  onNothing: (reason: string) => void;
  onSpeechError?: (error: SpeechError) => void;
  /** Called with the best match. */
  onFound?: (best: SortingEntry) => void;
}

/** The search for an item by its name, by voice or by photo: the results tell how to sort it. */
export function useRecognition({ isshowOpen, timeout, onNothing, onSpeechError, onFound }: Options) {
  const searchValue = ref('');
  /** The results, best match first. The name of the best match also fills the search box. */
  const searchValueList = ref<SortingEntry[]>([]);
  /** The text that was last searched for, or filled in by a result. */
  let handledText = '';
  /** The number of searches so far: only the answer to the latest one counts. */
  let searchCount = 0;

  let hideLoading = () => {};
  function showSearching() {
    hideLoading();
    hideLoading = showLoading();
  }

  /**
   * Runs a search, and takes its results unless the user has typed or searched again since. `request` asks the server,
   * and converts the answer: `foundEntries` does that for a name, and `seenEntries` for a photo.
   */
  async function find(request: () => Promise<Recognition>) {
    const searchNumber = ++searchCount;
    const searchedText = (handledText = searchValue.value);
    showSearching();
    try {
      const answer = await request();
      if (searchNumber !== searchCount || searchValue.value !== searchedText) return;
      searchValueList.value = answer.entries;
      const [best] = answer.entries;
      if (best) searchValue.value = handledText = best.name;
      // The code announces results, but the list is empty.
      else if (answer.code === HAS_RESULTS) tell(FAILED);
      return answer;
    } catch (error) {
      if (searchNumber === searchCount) reportActionError(error);
    } finally {
      if (searchNumber === searchCount) hideLoading();
    }
  }

  async function searchRubbish() {
    // After a search, the box has the name of a result with its category: "电池（有害）". Only "电池" is searched for.
    const answer = await find(async () =>
      foundEntries(await ask(searchItems, { rubbish: withoutCategory(searchWords(searchValue.value)) })),
    );
    if (!answer) return;
    if (answer.code !== HAS_RESULTS) onNothing(answer.msg || FAILED);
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
    if (answer.code !== HAS_RESULTS) tell(answer.msg || FAILED);
    else if (answer.entries[0]) onFound?.(answer.entries[0]);
  }
  const searchByPhoto = useAction(async () => {
    if (isshowOpen && !(await isshowOpen('拍照'))) return;
    await phone.pickPhotos({}, ([picked]) => recognise(picked!));
  });

  /** The panel with the button that the user holds to speak is open. */
  const voiceShown = ref(false);
  const isSpeaking = ref(false);
  /** The words couldn't be recognised. */
  const speakErr = ref(false);
  /** The current press of that button: `released` ends the recording, `dropped` cancels it. */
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
    const thisPress = (press = { released: new AbortController(), dropped: new AbortController() });
    permission ??= isshowOpen?.('录音').finally(() => (permission = undefined));
    if ((await permission) === false) return;
    // The user has released the button while the phone asked for the permission.
    if (thisPress !== press) return;
    isSpeaking.value = true;
    speakErr.value = false;
    void phone.vibrate();
    try {
      const signals = { released: thisPress.released.signal, dropped: thisPress.dropped.signal };
      const words = await phone.listen({ ...speech, timeout }, signals);
      if (thisPress !== press) return;
      voiceShown.value = false;
      // The words are recognised: this only resets the state.
      cancelSpeech();
      if (!words) return;
      searchValue.value = words;
      await searchRubbish();
    } catch (error) {
      if (thisPress !== press) return;
      cancelSpeech();
      speakErr.value = true;
      // If the panel is still open, it shows the failure itself (`speakErr`).
      if (!voiceShown.value) tell(FAILED);
      onSpeechError?.(error as SpeechError);
    }
  }

  /** Ends the recording. The search starts once the last words are recognised. */
  function stopSpeaking() {
    // The button was released before the recording started, such as during the question for the microphone.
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
