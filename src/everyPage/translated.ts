/**
 * To translate a page, browsers replace each text node by a FONT element. Vue would then update a node that is no
 * longer visible: totals didn't change. So the original node returns to its place before Vue sets its text, or reads
 * its parent.
 */
function restoreOnAccess(text: Text, font: Element) {
  const node = text as { nodeValue?: string | null; parentNode?: ParentNode | null };
  function restore() {
    // Removes the properties that are defined below: the browser's own ones work again.
    delete node.nodeValue;
    delete node.parentNode;
    font.replaceWith(text);
    return node;
  }
  Object.defineProperties(text, {
    nodeValue: { configurable: true, get: () => text.data, set: (words) => (restore().nodeValue = words) },
    parentNode: { configurable: true, get: () => restore().parentNode },
  });
}

/** Keeps texts up to date while the browser translates the page. */
export function keepTranslatedTexts() {
  const observer = new MutationObserver((changes) => {
    for (const change of changes) {
      // Most changes only add nodes, and the start has thousands of them: skips those as early as possible.
      const text = change.removedNodes[0];
      if (!(text instanceof Text) || text.isConnected) continue;
      // The FONT element is added in the same change, or stands there before the text node is removed.
      const font = [...change.addedNodes, change.previousSibling].find((node) => node?.nodeName === 'FONT');
      if (font) restoreOnAccess(text, font as Element);
    }
  });
  observer.observe(document.getElementById('app')!, { childList: true, subtree: true });
}
