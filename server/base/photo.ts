/*
 * Hands the file of a `keepPhoto` call, which must be a `File`, to `keepPicture`.
 */
import * as v from 'valibot';
import { answer } from './answer';
import { file } from './shapes';
import { keepPicture } from './uploads';
import { keepPhoto } from '@/resources/base/photo';

answer(keepPhoto, v.object({ file }), ({ asked }) => keepPicture(asked.file));
