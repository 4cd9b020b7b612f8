export {};
/** What each status has said since the last tap, for the tests: most of it is shown for two seconds only. */
const said = new Set<string>();

function note() {
  for (const { textContent: words } of document.querySelectorAll('[role=status]')) if (words) said.add(words);
}

declare global {
  interface Window {
    said: typeof said;
  }
}
window.said = said;

note();
new MutationObserver(note).observe(document, { subtree: true, childList: true, characterData: true });
function beginAnew() {
  said.clear();
  note();
}
addEventListener('click', beginAnew, true);
