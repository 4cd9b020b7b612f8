/**
 * A sound to play. This file is loaded at the start: phones play only right after a tap, which loading it then would
 * delay.
 */
export function sound(url: string) {
  const audio = new Audio();
  audio.preload = 'metadata';
  audio.src = url;
  return {
    /** The length in seconds. */
    seconds: new Promise<number>((tell) => (audio.onloadedmetadata = () => tell(audio.duration))),
    /** Plays from the beginning; settles when the sound has ended or is stopped. */
    play: () =>
      new Promise<void>((resolve, reject) => {
        audio.onpause = () => resolve();
        audio.currentTime = 0;
        audio.play().catch(() => reject('语音播放失败，请稍后重试'));
      }),
    stop: () => audio.pause(),
  };
}
