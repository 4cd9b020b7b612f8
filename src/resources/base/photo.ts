import { reportFailure } from '@/core/request';
import { getStorageSync } from '@/core/storage';
import { uploadFile } from '@/core/utils';

/** Sends a picked photo to the own server; what that answers, a path or a whole record, is the path's to say. */
export async function uploadPhoto<T = string>(
  path: string,
  photo: string,
  { quiet = false, token = getStorageSync('accessToken') } = {},
): Promise<T> {
  const { statusCode, data } = await uploadFile(path, photo, 'file', token).catch((error) => {
    throw reportFailure(error, quiet);
  });
  let answer;
  try {
    answer = JSON.parse(data);
  } catch {
    answer = data;
  }
  if (statusCode >= 400) throw answer.message || '上传失败，请稍后重试';
  return answer;
}
