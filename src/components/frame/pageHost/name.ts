import { ref, watch } from 'vue';
import type { Page } from '@/core/ownPage';

/** What says where one is on a page that draws its own top, the best first. */
const signs = [
  'h1',
  'nav [aria-current="page"]',
  '[type="search"], .search-field',
  '[role="tab"][aria-selected="true"]',
  'h2',
];
/** What fields say that search everything: a tab says more. */
const SEARCH = '搜索';

function nameIn(box: Element) {
  const names = signs
    .flatMap((sign) => [...box.querySelectorAll(sign)])
    .map((one) => one.getAttribute('aria-label') ?? one.getAttribute('placeholder') ?? one.textContent)
    .map((name) => name?.trim())
    .filter(Boolean);
  return names.find((name) => name !== SEARCH) ?? names[0] ?? '';
}

/** What a page is called that has no title. */
export function useName(page: Page, box: () => Element | null) {
  const name = ref('');
  watch(
    () => page.shown && page.title === undefined && box(),
    (front, _, onClose) => {
      if (!front) return;
      const look = () => (name.value = nameIn(front));
      const watching = new MutationObserver(look);
      watching.observe(front, { childList: true, subtree: true, attributeFilter: ['aria-selected'] });
      onClose(() => watching.disconnect());
      look();
    },
    { flush: 'post' },
  );
  return name;
}
