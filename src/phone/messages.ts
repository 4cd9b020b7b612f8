import { nativePlugin } from './native';
import { answerFromOtherApp } from './returned';

const messages = nativePlugin<{ subscribe(options: { templates: string[] }): Promise<void> }>('messages');

/** Asks the user to allow messages of these kinds; does nothing in a browser. */
export const subscribe = async (templates: string[]) =>
  messages && answerFromOtherApp(messages.subscribe({ templates }));
