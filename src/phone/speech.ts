import { nativePlugin } from './native';
import { withTimeout } from './patience';
import { answerModal, showModal } from '@/core/dialogs';

export interface SpeechOptions {
  /** The speech service that the native plugin uses, such as "baidu". Browsers have their own. */
  engine: string;
  /** Adds punctuation marks. */
  punctuation: boolean;
  /** Goes on listening after a pause. */
  continue: boolean;
  /** Shows the recogniser's own window. */
  userInterface: boolean;
  /** Milliseconds after which it stops listening. */
  timeout?: number;
}

/** The button that the user holds while speaking. */
export interface Press {
  /** The user has released the button: the last words are still being recognised. */
  released: AbortSignal;
  /** The user has cancelled: the text isn't needed. */
  dropped: AbortSignal;
}

export interface SpeechError {
  code: number | string;
  message: string;
}

interface SpeechPlugin {
  /** Returns the recognised text; rejects with a `SpeechError`. */
  startRecognize(options: SpeechOptions): Promise<{ text: string }>;
  stopRecognize(): Promise<void>;
}

/** The browser's speech recognition, which type libraries don't have yet. */
interface Recogniser {
  lang: string;
  continuous: boolean;
  onresult: (event: { results: { transcript: string }[][] }) => void;
  onerror: (event: { error: string; message: string }) => void;
  onend: () => void;
  start(): void;
  stop(): void;
  abort(): void;
}
type RecogniserClass = new () => Recogniser;

const plugin = nativePlugin<SpeechPlugin>('speech');
const { SpeechRecognition, webkitSpeechRecognition } = globalThis as {
  SpeechRecognition?: RecogniserClass;
  webkitSpeechRecognition?: RecogniserClass;
};
const Recognition = SpeechRecognition ?? webkitSpeechRecognition;

const when = (signal: AbortSignal, run: () => void) =>
  signal.aborted ? run() : signal.addEventListener('abort', run, { once: true });

/** The time for the last words to be recognised after the button is released. */
const LAST_WORDS_MS = 5000;

/** Returns the recognised words. Rejects if they don't come in time after the user has released the button. */
const withLastWordsTimeout = (words: Promise<string>, { released }: Press) =>
  Promise.race([
    words,
    new Promise<void>((resolve) => when(released, resolve)).then(() => withTimeout(words, LAST_WORDS_MS)),
  ]);

/**
 * Recognises what the user says while holding a button. If the user cancels, callers have to ignore the result: it can
 * be an empty text, some words or an error.
 */
export async function listen(options: SpeechOptions, press: Press): Promise<string> {
  if (plugin) return withLastWordsTimeout(recogniseNative(plugin, options, press), press);
  try {
    if (Recognition) return await withLastWordsTimeout(recognise(new Recognition(), options, press), press);
  } catch (error) {
    // Other errors mean that the browser can't recognise speech: it has no microphone, or its service doesn't respond.
    if (['no-speech', 'aborted'].includes(String((error as SpeechError).code))) throw error;
  }
  return askToType(press);
}

async function recogniseNative(plugin: SpeechPlugin, options: SpeechOptions, { released, dropped }: Press) {
  const stop = () => void plugin.stopRecognize();
  when(released, stop);
  when(dropped, stop);
  const { text } = await plugin.startRecognize(options);
  // With `continue` the plugin may still be listening.
  stop();
  return text;
}

function recognise(recogniser: Recogniser, options: SpeechOptions, { released, dropped }: Press) {
  return new Promise<string>((resolve, reject) => {
    recogniser.lang = 'zh-CN';
    recogniser.continuous = options.continue;
    recogniser.onresult = ({ results }) => {
      resolve(results[0]![0]!.transcript);
      recogniser.stop();
    };
    recogniser.onerror = ({ error, message }) => reject({ code: error, message });
    recogniser.onend = () => reject({ code: 'no-speech', message: '' });
    recogniser.start();
    if (options.timeout) setTimeout(() => recogniser.stop(), options.timeout);
    when(released, () => recogniser.stop());
    when(dropped, () => recogniser.abort());
  });
}

/** Without speech recognition, lets the user type the text after they have released the button. */
function askToType({ released, dropped }: Press) {
  return new Promise<string>((resolve) => {
    when(released, () => {
      const question = showModal({
        title: '请输入想说的话',
        placeholderText: '这台设备听不了语音',
        success: ({ confirm, content }) => resolve((confirm && content?.trim()) || ''),
      });
      when(dropped, () => answerModal(question, undefined));
    });
    when(dropped, () => resolve(''));
  });
}
