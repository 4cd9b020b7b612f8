/**
 * To translate a page, browsers put a FONT in place of each text, and Vue would go on with texts that nobody sees: sums
 * stood still. Such a text takes its place again before Vue sets it, or looks where it stands.
 */
function bringBack(text: Text, font: Element) {
  const own = text as { nodeValue?: string | null; parentNode?: ParentNode | null };
  function back() {
    delete own.nodeValue;
    delete own.parentNode;
    font.replaceWith(text);
    return own;
  }
  Object.defineProperties(text, {
    nodeValue: { configurable: true, get: () => text.data, set: (words) => (back().nodeValue = words) },
    parentNode: { configurable: true, get: () => back().parentNode },
  });
}

export function heedTranslation() {
  const heed = new MutationObserver((changes) => {
    for (const change of changes) {
      // Most only add something, and the start has thousands of them: nothing else of those is looked at.
      const text = change.removedNodes[0];
      if (!(text instanceof Text) || text.isConnected) continue;
      // The FONT comes with the same step, or it stands there before the text goes.
      const font = [...change.addedNodes, change.previousSibling].find((node) => node?.nodeName === 'FONT');
      if (font) bringBack(text, font as Element);
    }
  });
  heed.observe(document.getElementById('app')!, { childList: true, subtree: true });
}
