import { nativePlugin } from './native';
import { answeredThere } from './returned';

const messages = nativePlugin<{ subscribe(options: { templates: string[] }): Promise<void> }>('messages');

/** Asks the person to take messages of these kinds; a browser gets none. */
export const subscribe = async (templates: string[]) =>
  messages && answeredThere(messages.subscribe({ templates }));
