import { onBeforeUnmount, reactive, watch } from 'vue';
import { showRefusal } from '@/core/actions';
import { onPageHide } from '@/core/ownPage';
import { pictureUrl } from '@/core/settings';
import { phone } from '@/phone';

/** Lets somebody hear what was said for them, as long as they stay on the page. */
export function useVoice(url: () => string | undefined) {
  let sound: ReturnType<typeof phone.sound> | undefined;
  const stop = () => sound?.stop();
  const voice = reactive({
    playing: false,
    /** How long it is; 0 until that is known. */
    seconds: 0,
    async toggle() {
      if (voice.playing) return stop();
      voice.playing = true;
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
