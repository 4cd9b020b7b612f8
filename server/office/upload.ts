import * as v from 'valibot';
import { answerShop } from './login';
import { file, unread } from '../base/shapes';
import { keepPicture as keep } from '../base/upload';
import { keepPicture } from '@/resources/office/upload';

answerShop(keepPicture.shop, v.object({ file, id: unread }), async ({ asked, root }) => ({
  url: root + (await keep(asked.file)),
}));
