import * as v from 'valibot';
import { answerShop } from './login';
import { file, unread } from '../base/shapes';
import { savePicture } from '../base/upload';
import { uploadPicture } from '@/resources/office/upload';

/** Stores a picture that a merchant uploads, such as one of goods. The mall's office uses the upload of all users. */
answerShop(uploadPicture.shop, v.object({ file, id: unread }), async ({ asked, root }) => ({
  url: root + (await savePicture(asked.file)),
}));
