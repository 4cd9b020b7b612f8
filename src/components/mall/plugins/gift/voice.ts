import { onBeforeUnmount, reactive, watch } from 'vue';
import { showRefusal } from '@/core/actions';
import { onPageHide } from '@/core/ownPage';
import { pictureUrl } from '@/core/settings';
import { phone } from '@/phone';

/** Plays the voice message at `url`, and stops when the user leaves the page. */
export function useVoice(url: () => string | undefined) {
  let sound: ReturnType<typeof phone.sound> | undefined;
  const stop = () => sound?.stop();
  const voice = reactive({
    playing: false,
    /** The length of the message; 0 until it is known. */
    seconds: 0,
    /** Plays the message, or stops it. Pages only show the button for this if there is a message. */
    async toggle() {
      if (voice.playing) return stop();
      voice.playing = true;
      // Waits until the message has ended or is stopped.
      await sound!.play().catch(showRefusal);
      voice.playing = false;
    },
  });
  watch(
    url,
    (newUrl) => {
      stop();
      sound = newUrl ? phone.sound(pictureUrl(newUrl)) : undefined;
      void sound?.seconds.then((seconds) => (voice.seconds = Math.round(seconds)));
    },
    { immediate: true },
  );
  onPageHide(stop);
  onBeforeUnmount(stop);
  return voice;
}
