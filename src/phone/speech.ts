import { nativePlugin } from './native';
import { inTime } from './patience';
import { answerModal, showModal } from '@/core/dialogs';

export interface SpeechOptions {
  engine: string;
  /** Marks between the words. */
  punctuation: boolean;
  /** Goes on listening after a pause. */
  continue: boolean;
  /** The recogniser's own window. */
  userInterface: boolean;
  /** Milliseconds after which it stops listening. */
  timeout?: number;
}

/** The button that a person holds while speaking. */
export interface Press {
  /** They have let go: the last words are still to come. */
  released: AbortSignal;
  /** Nobody waits for the words any more. */
  dropped: AbortSignal;
}

export interface SpeechError {
  code: number | string;
  message: string;
}

interface SpeechPlugin {
  /** Answers what was heard; rejects with a `SpeechError`. */
  startRecognize(options: SpeechOptions): Promise<{ text: string }>;
  stopRecognize(): Promise<void>;
}

/** What a browser has of it; type libraries don't know it yet. */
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

/** In milliseconds: by then the last words have come, or nobody has understood them. */
const LAST_WORDS = 5000;

const inTimeFor = (words: Promise<string>, { released }: Press) =>
  Promise.race([
    words,
    new Promise<void>((resolve) => when(released, resolve)).then(() => inTime(words, LAST_WORDS)),
  ]);

/** What a person says while they hold a button; empty when they keep it to themselves. */
export async function listen(options: SpeechOptions, press: Press): Promise<string> {
  if (plugin) return inTimeFor(hearNative(plugin, options, press), press);
  try {
    if (Recognition) return await inTimeFor(hear(new Recognition(), options, press), press);
  } catch (error) {
    // Anything else is the browser's: it has no microphone, or no service answers it.
    if (['no-speech', 'aborted'].includes(String((error as SpeechError).code))) throw error;
  }
  return typed(press);
}

async function hearNative(plugin: SpeechPlugin, options: SpeechOptions, { released, dropped }: Press) {
  const stop = () => void plugin.stopRecognize();
  when(released, stop);
  when(dropped, stop);
  const { text } = await plugin.startRecognize(options);
  stop();
  return text;
}

function hear(recogniser: Recogniser, options: SpeechOptions, { released, dropped }: Press) {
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

/** Where nothing can hear, a person types what they would say, once the button is out of their hand. */
function typed({ released, dropped }: Press) {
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
