import type { Component } from 'vue';

/**
 * All screens by their files: a screen's path is its route. Parts of a screen have names with a capital and no hyphen.
 * The table grows with the app, so it isn't loaded at the start, which includes its own three screens.
 */
const screens = {
  ...import.meta.glob<{ default: Component }>([
    './pages/**/[a-z]*.vue',
    './plugins/**/[a-z]*.vue',
    './subpack/**/[a-z]*.vue',
    './subpack/**/[A-Z]*-*.vue',
    '!./pages/init/init.vue',
    '!./pages/guide/guide.vue',
    '!./pages/index/index.vue',
  ]),
  // The gallery of the widgets; not in releases.
  ...(import.meta.env.DEV || import.meta.env.VITE_WIDGETS
    ? import.meta.glob<{ default: Component }>('./workshop/**/[a-z]*.vue')
    : {}),
};

const pathOf = (route: string) => `./${route}.vue`;

export const hasScreenFile = (route: string) => pathOf(route) in screens;

/** Loads a screen; if there is none with this route, a page that says "尚未开放". */
export async function importScreen(route: string) {
  const load = screens[pathOf(route)] ?? (() => import('@/components/frame/notOpen/notOpen.vue'));
  return (await load()).default;
}
