import * as v from 'valibot';
import { answer } from '../../base/answer';
import { file, unread } from '../../base/shapes';
import { saveMedia } from '../../base/upload';
import { uploadFile } from '@/resources/base/upload';

answer(uploadFile, v.object({ file, id: unread }), async ({ asked, root }) => ({
  url: root + (await saveMedia(asked.file)),
}));
