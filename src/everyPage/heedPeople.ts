import { followPages, showFocus } from './pageFocus';
import { heedTranslation } from './translated';
import { heedTyping } from './typing';

/** How people type, listen and read. It comes right after the start, and keeps no page waiting. */
export function heedPeople() {
  heedTyping();
  heedTranslation();
  followPages();
  showFocus();
}
