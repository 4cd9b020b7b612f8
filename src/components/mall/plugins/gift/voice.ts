import { onBeforeUnmount, reactive, watch } from 'vue';
import { showRefusal } from '@/core/actions';
import { onPageHide } from '@/core/ownPage';
import { pictureUrl } from '@/core/settings';
import { phone } from '@/phone';

/** Plays a voice message, and stops when the user leaves the page. */
export function useVoice(url: () => string | undefined) {
  let sound: ReturnType<typeof phone.sound> | undefined;
  const stop = () => sound?.stop();
  const voice = reactive({
    playing: false,
    /** The length of the message; 0 until it is known. */
    seconds: 0,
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
    (now) => {
      stop();
      sound = now ? phone.sound(pictureUrl(now)) : undefined;
      void sound?.seconds.then((seconds) => (voice.seconds = Math.round(seconds)));
    },
    { immediate: true },
  );
  onPageHide(stop);
  onBeforeUnmount(stop);
  return voice;
}
