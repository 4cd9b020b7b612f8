/** The address of a new or chosen video, to show and to upload; none when the person changes their mind. */
export async function pickVideo(megabytes: number): Promise<string[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept: 'video/*', hidden: true });
  // Some phones forget one that stands nowhere.
  document.body.append(input);
  await new Promise((done) => {
    input.onchange = input.oncancel = done;
    input.click();
  });
  input.remove();
  const video = input.files?.[0];
  if (!video) return [];
  // Nobody waits for an upload that the server won't take.
  if (video.size > megabytes * 1024 * 1024) throw `视频不能超过${megabytes}MB`;
  return [URL.createObjectURL(video)];
}
