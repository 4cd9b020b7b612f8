import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { VantResolver } from '@vant/auto-import-resolver';
import vue from '@vitejs/plugin-vue';
import type { Plugin } from 'postcss';
import iconComponents from 'unplugin-icons/resolver';
import icons from 'unplugin-icons/vite';
import components from 'unplugin-vue-components/vite';
import { defineConfig } from 'vitest/config';
import { ownColour } from './src/resources/base/colour.ts';
import { appName } from './src/resources/base/operator.ts';

/** Layout units: `32rpx` is 32/750 of the phone's width, and works in shorthands and in calc(). */
const layoutUnits: Plugin = {
  postcssPlugin: 'layout-units',
  Declaration(rule) {
    if (rule.value.includes('rpx')) rule.value = rule.value.replace(/(-?[\d.]+)rpx/g, 'calc($1 * var(--u))');
  },
};

/** The browser asks the page itself for the app's name and for the colour around it, before any style is there. */
const nameAndColour = {
  name: 'name-and-colour',
  transformIndexHtml(page: string) {
    const colours = readFileSync('src/styles/colours.css', 'utf8');
    // Phones ask for the mark as late as at a login.
    const [wash] = ['wash', 'mark'].map((name) => ownColour(colours, name));
    return page.replace('%name%', () => appName).replace('%wash%', wash!);
  },
};

const source = fileURLToPath(new URL('src', import.meta.url));
const widgets = new Map<string, string>();

/** <app-tab-nav> is the appTabNav.vue somewhere in src/components; no view has to import it. */
function findWidget(name: string) {
  const widget = name[0]!.toLowerCase() + name.slice(1);
  const known = widgets.get(widget);
  if (!known || !existsSync(`${source}/${known}`))
    for (const file of readdirSync(`${source}/components`, { recursive: true, encoding: 'utf8' }))
      if (file.endsWith('.vue'))
        widgets.set(basename(file, '.vue'), `components/${file.replaceAll('\\', '/')}`);
  const file = widgets.get(widget);
  return file && { from: `@/${file}` };
}

/** Views name the library's widgets without importing them, so no search through the sources finds these. */
const widgetStyles = readdirSync('node_modules/vant/es')
  .map((widget) => `vant/es/${widget}/style/index`)
  .filter((style) => existsSync(`node_modules/${style}.mjs`));

export default defineConfig({
  resolve: { alias: { '@': source } },
  envPrefix: ['VITE_', 'POINTS_PORT', 'BIN_PORT'],
  css: { postcss: { plugins: [layoutUnits] } },
  plugins: [
    nameAndColour,
    vue({ features: { optionsAPI: false } }),
    icons({ compiler: 'vue3', scale: 1 }),
    components({
      dirs: [],
      // The unit tests run beside the build, and meet only some of them.
      dts: !process.env.VITEST && 'src/components.d.ts',
      // Only the build for the tests has all screens, and takes away what is used no more: all else just adds to it.
      syncMode: process.env.VITE_WIDGETS ? 'default' : 'append',
      resolvers: [
        { type: 'component', resolve: findWidget },
        iconComponents({ prefix: 'i', enabledCollections: ['ph', 'fluent-emoji-flat'] }),
        VantResolver(),
      ],
    }),
  ],
  // All found before the first page opens: a package found later reloads the app under the person's hands.
  optimizeDeps: {
    entries: ['index.html', 'src/**/*.{ts,vue}', '!src/**/*.test.ts'],
    include: ['vant/es', ...widgetStyles],
  },
  test: {
    include: ['{src,server}/**/*.test.ts'],
    setupFiles: ['tests/unit.ts'],
    // None ends because the machine is busy: they only keep what never ends from being waited for.
    testTimeout: 300_000,
    hookTimeout: 300_000,
  },
  build: {
    // The oldest browsers that README names.
    target: ['chrome111', 'ios16.4'],
    manifest: true,
    modulePreload: { polyfill: false },
    // The tree of regions is that large; it comes when a picker opens.
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      checks: { bundlerTimings: false, ineffectiveDynamicImport: false },
      // A name or a number stands where it is read, and the start doesn't bring it for others.
      optimization: { inlineConst: { mode: 'all' } },
      output: {
        // On a phone each file costs a round trip: what many screens use comes in few of them.
        codeSplitting: {
          groups: [
            // The start reads the app's name alone, however much an operator lists beside it.
            { name: 'operator', test: /src.resources.base.operator\.ts/, priority: 5 },
            { name: 'start', tags: ['$initial'], priority: 4 },
            { name: 'phone', test: /capacitor|src.phone/, minShareCount: 2, priority: 3 },
            { name: 'icons', test: /~icons/, minShareCount: 2, priority: 3 },
            { name: 'widgets', minShareCount: 12, priority: 2 },
            { name: 'mall', test: /src.(components|resources).mall/, minShareCount: 4, priority: 1 },
            { name: 'tabs', test: /src.pages.(my|cart).|src.components.mall.pages.(personBlocks|appOrder)./ },
          ],
        },
      },
    },
  },
});
