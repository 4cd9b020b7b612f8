import { moveFocusWithPages, showFocusForKeys } from './pageFocus';
import { keepTranslatedTexts } from './translated';
import { handleTyping } from './typing';

/** Sets up the behaviour that all pages share: typing, translation, and the focus. Loaded right after the start. */
export function setUpAllPages() {
  handleTyping();
  keepTranslatedTexts();
  moveFocusWithPages();
  showFocusForKeys();
}
