/**
 * Something to hear. It is there from the start: phones play what a tap has asked for, and to fetch this first would
 * come after the tap.
 */
export function sound(url: string) {
  const audio = new Audio();
  audio.preload = 'metadata';
  audio.src = url;
  return {
    /** How long it is. */
    seconds: new Promise<number>((tell) => (audio.onloadedmetadata = () => tell(audio.duration))),
    /** From its beginning, until it has ended or is stopped. */
    play: () =>
      new Promise<void>((resolve, reject) => {
        audio.onpause = () => resolve();
        audio.currentTime = 0;
        audio.play().catch(() => reject('语音播放失败，请稍后重试'));
      }),
    stop: () => audio.pause(),
  };
}
