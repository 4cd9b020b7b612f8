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

/**
 * Writes the app's name and its background colour into index.html: the browser needs the title and the colour around
 * the page before any script or style has loaded.
 */
const nameAndColour = {
  name: 'name-and-colour',
  transformIndexHtml(page: string) {
    const colours = readFileSync('src/styles/colours.css', 'utf8');
    // Also reads the colour `mark`: if an operator has misspelt it, the build fails here, not the login on phones.
    const [wash] = ['wash', 'mark'].map((name) => ownColour(colours, name));
    return page.replace('%name%', () => appName).replace('%wash%', wash!);
  },
};

const source = fileURLToPath(new URL('src', import.meta.url));
const widgets = new Map<string, string>();

/**
 * Finds the file of a widget by its tag, so that no view imports it: <app-tab-nav> is appTabNav.vue in src/components.
 */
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

/** Vite must be told the styles of Vant's widgets: views use these widgets without an import that it could find. */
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
      // Unit tests run in parallel with the build and load only some widgets: they must not write this list.
      dts: !process.env.VITEST && 'src/components.d.ts',
      // The tests' build has all screens, so it may remove unused widgets from the list. Other builds only add to it.
      syncMode: process.env.VITE_WIDGETS ? 'default' : 'append',
      resolvers: [
        { type: 'component', resolve: findWidget },
        iconComponents({ prefix: 'i', enabledCollections: ['ph', 'fluent-emoji-flat'] }),
        VantResolver(),
      ],
    }),
  ],
  // Finds all packages at the start: Vite reloads the app whenever it finds another one later.
  optimizeDeps: {
    entries: ['index.html', 'src/**/*.{ts,vue}', '!src/**/*.test.ts'],
    include: ['vant/es', ...widgetStyles],
  },
  test: {
    include: ['{src,server}/**/*.test.ts'],
    setupFiles: ['tests/unit.ts'],
    // Long enough for a busy machine: the limits only end tests that hang.
    testTimeout: 300_000,
    hookTimeout: 300_000,
  },
  build: {
    // The oldest browsers that the app supports; README names them, too.
    target: ['chrome111', 'ios16.4'],
    manifest: true,
    modulePreload: { polyfill: false },
    // In kB: the list of all regions is that large; it loads when a picker opens.
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      checks: { bundlerTimings: false, ineffectiveDynamicImport: false },
      // Copies constants to where they are used, so that the start doesn't load files for a single name or number.
      optimization: { inlineConst: { mode: 'all' } },
      output: {
        // Each file costs a phone a round trip: puts code that many screens share into few files.
        codeSplitting: {
          groups: [
            // The start only reads the app's name; the rest of this file may grow without slowing it down.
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
