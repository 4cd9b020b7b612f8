import * as v from 'valibot';
import { answerAll } from '../../base/answer';
import { id } from '../../base/shapes';
import { customerService } from '@/resources/mall/service';

/** Each shop has a chat of its own. */
answerAll(customerService, v.object({ id: id() }), ({ asked }) => ({
  url: `/service/chat?groupid=${asked.id}`,
}));
