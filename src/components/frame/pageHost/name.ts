import { ref, watch } from 'vue';
import type { Page } from '@/core/ownPage';

/** Elements from which a page without a title can take its name, the best first. */
const nameSources = [
  'h1',
  'nav [aria-current="page"]',
  '[type="search"], .search-field',
  '[role="tab"][aria-selected="true"]',
  'h2',
];
/** The placeholder of a general search: a poor name, used only if there is no other. */
const SEARCH = '搜索';

function nameIn(box: Element) {
  const names = nameSources
    .flatMap((source) => [...box.querySelectorAll(source)])
    .map((one) => one.getAttribute('aria-label') ?? one.getAttribute('placeholder') ?? one.textContent)
    .map((name) => name?.trim())
    .filter(Boolean);
  return names.find((name) => name !== SEARCH) ?? names[0] ?? '';
}

/** The name of a page without a title, for screen readers; read from its content, and kept up to date. */
export function useName(page: Page, box: () => Element | null) {
  const name = ref('');
  watch(
    () => page.shown && page.title === undefined && box(),
    (front, _, onClose) => {
      if (!front) return;
      const update = () => (name.value = nameIn(front));
      const observer = new MutationObserver(update);
      observer.observe(front, { childList: true, subtree: true, attributeFilter: ['aria-selected'] });
      onClose(() => observer.disconnect());
      update();
    },
    { flush: 'post' },
  );
  return name;
}
