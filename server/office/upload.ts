import * as v from 'valibot';
import { answerShop } from './login';
import { file, unread } from '../base/shapes';
import { savePicture as keep } from '../base/upload';
import { uploadPicture } from '@/resources/office/upload';

answerShop(uploadPicture.shop, v.object({ file, id: unread }), async ({ asked, root }) => ({
  url: root + (await keep(asked.file)),
}));
