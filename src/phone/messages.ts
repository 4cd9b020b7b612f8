import { nativePlugin } from './native';
import { answerFromOtherApp } from './returned';

const messages = nativePlugin<{ subscribe(options: { templates: string[] }): Promise<void> }>('messages');

/**
 * Asks the user to allow notifications; `templates` are the ids of their kinds. The plugin may open another app for the
 * question. Does nothing without the plugin, as in a browser.
 */
export const subscribe = async (templates: string[]) =>
  messages && answerFromOtherApp(messages.subscribe({ templates }));
