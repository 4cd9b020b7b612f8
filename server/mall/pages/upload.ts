import * as v from 'valibot';
import { answer } from '../../base/answer';
import { file, unread } from '../../base/shapes';
import { keepMedia } from '../../base/upload';
import { keepFile } from '@/resources/base/upload';

answer(keepFile, v.object({ file, id: unread }), async ({ asked, root }) => ({
  url: root + (await keepMedia(asked.file)),
}));
