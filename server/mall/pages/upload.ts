import * as v from 'valibot';
import { answer } from '../../base/answer';
import { file, unread } from '../../base/shapes';
import { saveMedia } from '../../base/upload';
import { uploadFile } from '@/resources/base/upload';

/** Stores a picture, video or sound that a user has uploaded to the mall, and answers its address. */
answer(uploadFile, v.object({ file, id: unread }), async ({ asked, root }) => ({
  url: root + (await saveMedia(asked.file)),
}));
