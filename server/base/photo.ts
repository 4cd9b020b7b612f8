import { Bare, own } from './own';
import { keepPicture } from './uploads';

/** Photos that go with a record; the answer is the bare path by which the record names them. */
own('/facility/upload', async ({ body }) => new Bare(await keepPicture(body.file)));
