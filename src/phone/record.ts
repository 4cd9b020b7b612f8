import { createEncoder } from 'wasm-media-encoders';
import mp3 from 'wasm-media-encoders/wasm/mp3?url';
import { inTime, LONGEST_QUESTION } from './patience';
import { ABANDONED } from '@/core/actions';

/** As much as a voice needs. */
const sampleRate = 24_000;

async function microphone(stopped: AbortSignal) {
  let asked: Promise<MediaStream> | undefined;
  try {
    asked = navigator.mediaDevices.getUserMedia({ audio: true });
    return await inTime(asked, LONGEST_QUESTION);
  } catch {
    // Who allows it later isn't listened to any more.
    asked?.then(switchOff, () => {});
    throw stopped.aborted ? ABANDONED : '无法使用麦克风，可以写下您想说的话';
  }
}

const switchOff = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop());

/** By its address the browser would take it only from web servers that know its type. */
async function fetchEncoder() {
  const response = await fetch(mp3);
  if (!response.ok) throw new TypeError('Failed to fetch');
  return response.arrayBuffer();
}

/** What the microphone hears, as this phone writes it. */
function hear(stream: MediaStream, longest: number, stopped: AbortSignal) {
  const recorder = new MediaRecorder(stream);
  const parts: Blob[] = [];
  return new Promise<Blob>((resolve) => {
    const stop = () => recorder.state === 'inactive' || recorder.stop();
    const end = setTimeout(stop, longest * 1000);
    stopped.addEventListener('abort', stop, { once: true });
    recorder.ondataavailable = ({ data }) => parts.push(data);
    // Also when a call comes in, and takes the microphone.
    recorder.onstop = () => {
      clearTimeout(end);
      resolve(new Blob(parts, { type: recorder.mimeType }));
    };
    recorder.start();
  });
}

/**
 * Records what somebody says, for so many seconds at most, and answers where it can be played and uploaded from. Each
 * phone records in a way of its own, which others can't play: what comes out is MP3, which all of them can.
 */
export async function record(longest: number, stopped: AbortSignal, begun?: () => void) {
  // Before anybody speaks: without a network it would be in vain.
  const encoder = await createEncoder('audio/mpeg', await fetchEncoder());
  if (stopped.aborted) throw ABANDONED;
  const stream = await microphone(stopped);
  try {
    // Allowing it takes a moment, in which people go on.
    if (stopped.aborted) throw ABANDONED;
    begun?.();
    const heard = await hear(stream, longest, stopped);
    const voice = await new OfflineAudioContext(1, 1, sampleRate)
      .decodeAudioData(await heard.arrayBuffer())
      .catch(() => Promise.reject('录音时间太短，请重录'));
    encoder.configure({ sampleRate, channels: 1, bitrate: 48 });
    // Each answer is gone with the next one.
    const parts = [encoder.encode([voice.getChannelData(0)]).slice(), encoder.finalize().slice()];
    return URL.createObjectURL(new Blob(parts, { type: 'audio/mpeg' }));
  } finally {
    switchOff(stream);
  }
}
