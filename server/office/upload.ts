import * as v from 'valibot';
import { answerShop } from './login';
import { file } from '../base/shapes';
import { keepPicture as keep } from '../base/upload';
import { keepPicture } from '@/resources/office/upload';

answerShop(keepPicture.shop, v.object({ file }), async ({ asked, root }) => ({
  url: root + (await keep(asked.file)),
}));
