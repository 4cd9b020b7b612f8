/**
 * A sound to play. The app loads this file at its start, not after a tap on a play button: phones refuse to play a
 * sound if too much time has passed since the tap.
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
        // Browsers fire `pause` at the end, too.
        audio.onpause = () => resolve();
        audio.currentTime = 0;
        audio.play().catch(() => reject('语音播放失败，请稍后重试'));
      }),
    stop: () => audio.pause(),
  };
}
