export {};
/**
 * Records all messages (`role=status`, such as toasts) since the last tap, for the tests: most disappear after two
 * seconds.
 */
const said = new Set<string>();

function recordMessages() {
  for (const { textContent: words } of document.querySelectorAll('[role=status]')) if (words) said.add(words);
}

declare global {
  interface Window {
    said: typeof said;
  }
}
window.said = said;

recordMessages();
new MutationObserver(recordMessages).observe(document, {
  subtree: true,
  childList: true,
  characterData: true,
});
function restartRecording() {
  said.clear();
  recordMessages();
}
addEventListener('click', restartRecording, true);
