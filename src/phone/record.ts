import { createEncoder } from 'wasm-media-encoders';
import mp3 from 'wasm-media-encoders/wasm/mp3?url';
import { withTimeout, PERMISSION_TIMEOUT_MS } from './patience';
import { ABANDONED } from '@/core/actions';

/** Enough for speech, in Hz. */
const sampleRate = 24_000;

async function microphone(stopped: AbortSignal) {
  let request: Promise<MediaStream> | undefined;
  try {
    request = navigator.mediaDevices.getUserMedia({ audio: true });
    return await withTimeout(request, PERMISSION_TIMEOUT_MS);
  } catch {
    // If the user allows the microphone later, switches it off at once.
    request?.then(switchOff, () => {});
    throw stopped.aborted ? ABANDONED : '无法使用麦克风，可以写下您想说的话';
  }
}

const switchOff = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop());

/**
 * Fetches the encoder here: given only its address, the browser would refuse it from servers that send a wrong type.
 */
async function fetchEncoder() {
  const response = await fetch(mp3);
  if (!response.ok) throw new TypeError('Failed to fetch');
  return response.arrayBuffer();
}

/** Records from the microphone, in the phone's own format, for at most `longest` seconds. */
function recordRaw(stream: MediaStream, longest: number, stopped: AbortSignal) {
  const recorder = new MediaRecorder(stream);
  const parts: Blob[] = [];
  return new Promise<Blob>((resolve) => {
    const stop = () => recorder.state === 'inactive' || recorder.stop();
    const end = setTimeout(stop, longest * 1000);
    stopped.addEventListener('abort', stop, { once: true });
    recorder.ondataavailable = ({ data }) => parts.push(data);
    // Also called when an incoming call takes the microphone.
    recorder.onstop = () => {
      clearTimeout(end);
      resolve(new Blob(parts, { type: recorder.mimeType }));
    };
    recorder.start();
  });
}

/**
 * Records the user's voice for at most `longest` seconds, and returns the recording's address, to play and upload it.
 * Converts it to MP3, as not all phones can play each other's own formats.
 */
export async function record(longest: number, stopped: AbortSignal, begun?: () => void) {
  // Loads the encoder before the recording: if that fails, the user hasn't spoken in vain.
  const encoder = await createEncoder('audio/mpeg', await fetchEncoder());
  if (stopped.aborted) throw ABANDONED;
  const stream = await microphone(stopped);
  try {
    // The user may have stopped while the phone was asking for the microphone.
    if (stopped.aborted) throw ABANDONED;
    begun?.();
    const recording = await recordRaw(stream, longest, stopped);
    // The context only decodes the recording, at `sampleRate`. Its own channel and length (1, 1) have no effect.
    const voice = await new OfflineAudioContext(1, 1, sampleRate)
      .decodeAudioData(await recording.arrayBuffer())
      // A recording that was stopped at once has no sound to decode.
      .catch(() => Promise.reject('录音时间太短，请重录'));
    encoder.configure({ sampleRate, channels: 1, bitrate: 48 });
    // Copies the first part: the encoder's next result overwrites it.
    const parts = [encoder.encode([voice.getChannelData(0)]).slice(), encoder.finalize().slice()];
    return URL.createObjectURL(new Blob(parts, { type: 'audio/mpeg' }));
  } finally {
    switchOff(stream);
  }
}
