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

function nameIn(content: Element) {
  const names = nameSources
    .flatMap((source) => [...content.querySelectorAll(source)])
    .map(
      (element) =>
        element.getAttribute('aria-label') ?? element.getAttribute('placeholder') ?? element.textContent,
    )
    .map((name) => name?.trim())
    .filter(Boolean);
  return names.find((name) => name !== SEARCH) ?? names[0] ?? '';
}

/**
 * The name of a page without a title, for screen readers. It is read from the page's content, and follows its changes.
 */
export function useName(page: Page, element: () => Element | null) {
  const name = ref('');
  watch(
    () => page.shown && page.title === undefined && element(),
    (content, _, onCleanup) => {
      if (!content) return;
      const update = () => (name.value = nameIn(content));
      const observer = new MutationObserver(update);
      // A selected tab can be the name's source.
      observer.observe(content, { childList: true, subtree: true, attributeFilter: ['aria-selected'] });
      onCleanup(() => observer.disconnect());
      update();
    },
    { flush: 'post' },
  );
  return name;
}
