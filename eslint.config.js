import { readdirSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import prettier from 'eslint-config-prettier';
import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript';
import importX from 'eslint-plugin-import-x';
import vue from 'eslint-plugin-vue';
import globals from 'globals';
import ts from 'typescript-eslint';

/** Forbids a browser function that only one module may use; others use that module. */
const forbidGlobal = (name, instead) => ({ name, message: `Use ${instead}.` });

/** Vant's widgets that the app wraps in widgets of its own. */
const wrappedWidgets = [
  { element: 'van-popup', message: 'Use app-popup: the back key closes it.' },
  { element: 'van-dialog', message: 'Use showModal of core/dialogs.' },
  { element: 'van-button', message: 'Use app-button.' },
  { element: 'van-icon', message: 'Use an icon of the shared set: <i-ph-house>.' },
];

/**
 * Forbids `{ a, ...{ b } }`: the compiler doesn't find misspelt fields in a spread literal, and the reader seeks a
 * reason.
 */
const noSpreadLiteral = [
  'error',
  {
    selector: 'SpreadElement > :matches(ObjectExpression, ArrayExpression, TSAsExpression > ArrayExpression)',
    message: 'Write the entries into the outer literal, without the spread.',
  },
];

/**
 * Servers send the same sum as 5, "5.00" or not at all, so a sum after "¥" must be formatted by one of these functions.
 */
const moneyFormatters = ['moneyText', 'centsText', 'amountAsSent', 'withoutCents', 'shortAmount', 'Number'];
const money = {
  create(context) {
    const { sourceCode } = context;
    const isFormatted = ({ type, callee, consequent, alternate }) =>
      type === 'ConditionalExpression'
        ? isFormatted(consequent) && isFormatted(alternate)
        : moneyFormatters.includes(callee?.name);
    const check = (expression) => {
      // Tags and spaces may stand between "¥" and the expression.
      const before = sourceCode.text.slice(0, expression.range[0]).slice(-200);
      if (/[¥￥](<[^>]*>|[\s>{$])*$/.test(before) && !isFormatted(expression))
        context.report({
          node: expression,
          message: 'Format money with moneyText or yuanText, and whole yuan with withoutCents.',
        });
    };
    const inScript = { TemplateLiteral: ({ expressions }) => expressions.forEach(check) };
    const inTemplate = {
      ...inScript,
      'VElement > VExpressionContainer': ({ expression }) => expression && check(expression),
    };
    return sourceCode.parserServices.defineTemplateBodyVisitor?.(inTemplate, inScript) ?? inScript;
  },
};

/**
 * Forbids addresses below /images in the app: only the local servers have these pictures, so that real servers would
 * show none. Searches the whole text of a file, as styles name pictures, too.
 */
const pictures = {
  create: (context) => ({
    Program() {
      const { sourceCode } = context;
      for (const { index } of sourceCode.text.matchAll(/\/images\//g))
        context.report({
          loc: sourceCode.getLocFromIndex(index),
          message: "Only the local servers have /images: put the app's own pictures into public/static.",
        });
    },
  }),
};

/**
 * The folders of src, in order, with the message for an import from a later one: each may only import from earlier
 * ones.
 */
const layers = {
  resources: 'resources imports nothing from the app: move code that needs it to components/AREA.',
  core: 'core must not depend on this: pass it as an argument, or move this code to a later folder.',
  phone: 'phone only wraps facilities of the phone: move code that needs more to components/AREA.',
  store:
    'store only holds state that screens share: move login code to session, the rest to components/AREA.',
  session: 'session only logs users in and out: move other code to components/AREA or the screen.',
  links: 'links opens pages by their routes, without importing them.',
  components:
    'Screens must not import each other: open a screen with openPage, and move shared code to components.',
  everyPage: 'everyPage works for all pages, so it must not import a screen.',
};
const screens = ['pages', 'plugins', 'subpack', 'workshop'];
const folderOrder = [...Object.keys(layers), ...screens];
/** The files right in src start the app. */
const startFiles = readdirSync('src').filter((file) => /\.(ts|vue)$/.test(file));

const noLaterFolder = [
  ...Object.entries(layers).map(([folder, message]) => ({
    target: `./src/${folder}`,
    from: folderOrder.slice(folderOrder.indexOf(folder) + 1).map((later) => `./src/${later}`),
    message,
  })),
  {
    target: folderOrder.map((folder) => `./src/${folder}`),
    from: startFiles.map((file) => `./src/${file}`),
    message: 'Files right in src only start the app: move shared code into one of its folders.',
  },
  {
    target: screens.map((folder) => `./src/${folder}`),
    from: './src/everyPage',
    message: 'everyPage works on all pages by itself: screens must not import it.',
  },
];

/** The areas in order. Each may import from those in its own line and in the lines before. */
const areas = [
  ['base'],
  ['town'],
  ['account', 'community', 'recycling'],
  ['mall'],
  ['storefront'],
  ['office'],
];
const areaRoots = ['src/resources', 'src/components', 'server'];
const noLaterArea = areas.slice(0, -1).map((line, index) => ({
  target: areaRoots.flatMap((root) => line.map((area) => `./${root}/${area}`)),
  from: areaRoots.flatMap((root) =>
    areas.slice(index + 1).flatMap((laterLine) => laterLine.map((area) => `./${root}/${area}`)),
  ),
  message: `An area may only import from earlier ones (${areas.flat().join(', ')}): move the code, or let the later area register itself, as sales do by join().`,
}));

/** The folders of server/mall in order: each may import from earlier ones, and from the files right in server/mall. */
const mallFolders = [
  ['goods'],
  ['people'],
  ['posters'],
  ['earning'],
  ['orders'],
  ['counter'],
  ['pages'],
  ['community', 'plugins'],
];
const forbidMallFolders = (files, folders, message) => ({
  files,
  ignores: ['**/*.test.ts'],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      {
        patterns: [
          { regex: `^(\\.\\.?|[./]+/mall)/(${folders.flat().join('|')})/`, allowTypeImports: true, message },
        ],
      },
    ],
  },
});
const mallFolderOrder = [
  forbidMallFolders(
    ['server/mall/*.ts'],
    mallFolders,
    "Files right in server/mall can't import from its folders: let the folder's code register itself by join() of plugins.ts, or move this code there.",
  ),
  ...mallFolders.slice(0, -1).map((line, index) =>
    forbidMallFolders(
      line.map((folder) => `server/mall/${folder}/*.ts`),
      mallFolders.slice(index + 1),
      `A folder of server/mall may only import from earlier ones (${mallFolders.flat().join(', ')}): move the code, or let the later folder's code register itself by join().`,
    ),
  ),
];

/** Code for all sales: it must not name one, but reads each sale's `SaleEntry`. */
const codeForAllSales = [
  'src/resources/mall/!(plugins|community)/**',
  'src/resources/mall/*.ts',
  'src/components/mall/!(plugins|community)/**',
  'src/{resources,components}/office/**',
  'src/pages/**',
  'src/plugins/mch/mch/**',
];
const namesNoSale =
  'This code serves all sales and must not name one: add a field to SaleEntry in resources/mall/sale.ts.';

/**
 * The tags of widgets that belong to a single sale. A widget in a folder of its own name is shared by several sales.
 */
const saleWidgets = ['plugins', 'community'].flatMap((root) =>
  readdirSync(`src/components/mall/${root}`, { recursive: true, encoding: 'utf8' })
    .filter((file) => /^[a-z]\w*\.vue$/.test(basename(file)))
    .map((file) => ({ name: basename(file, '.vue'), folder: basename(dirname(file)) }))
    .filter(({ name, folder }) => name !== folder)
    .map(({ name, folder }) => ({
      folder,
      tag: name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`),
    })),
);
/** The paid member card isn't a sale: it applies in the whole mall, so all code may name it. */
const MEMBER_CARD = 'vip_card';

/** Forbids code for all sales to import a single sale. */
const noSaleByName = [
  {
    target: codeForAllSales.map((files) => `./${files}`),
    from: ['./src/resources/mall/plugins', './src/resources/mall/community'],
    // These serve several sales.
    except: ['./index.ts', './prizeGames.ts'],
    message: namesNoSale,
  },
  {
    target: codeForAllSales.map((files) => `./${files}`),
    from: ['./src/components/mall/plugins', './src/components/mall/community'],
    // The first two find a sale's widgets by their file names.
    except: ['./goodsPart.ts', './orderParts.ts', `./${MEMBER_CARD}`],
    message: namesNoSale,
  },
  {
    target: './server/office/*.ts',
    from: ['./server/mall/plugins', './server/mall/community'],
    message: 'Offices serve all sales and must not name one: add a field to Sale in server/mall/sale.ts.',
  },
];

export default ts.config(
  { ignores: ['dist', '.local', 'test-results', 'android', 'ios', 'src/components.d.ts'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  {
    plugins: { 'import-x': importX, own: { rules: { money, pictures } } },
    languageOptions: {
      globals: { ...globals.browser, ...globals.node },
      parserOptions: { parser: ts.parser },
    },
    settings: {
      'import-x/resolver-next': [createTypeScriptImportResolver()],
      'import-x/parsers': { 'vue-eslint-parser': ['.vue'], '@typescript-eslint/parser': ['.ts'] },
      'import-x/extensions': ['.ts', '.vue'],
    },
    rules: {
      // The compiler finds these better.
      'no-undef': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'vue/multi-word-component-names': 'off',
      // For many props `undefined` has a meaning of its own.
      'vue/require-default-prop': 'off',
      // The mall's page templates have props in snake case.
      'vue/prop-name-casing': 'off',
      'no-restricted-syntax': noSpreadLiteral,
      'vue/no-restricted-syntax': noSpreadLiteral,
      'own/money': 'error',
      'import-x/no-cycle': 'error',
      'import-x/first': 'error',
      'import-x/no-duplicates': 'error',
      'import-x/no-restricted-paths': [
        'error',
        { zones: [...noLaterFolder, ...noLaterArea, ...noSaleByName] },
      ],
    },
  },
  {
    files: ['src/**'],
    rules: {
      'no-restricted-globals': [
        'error',
        forbidGlobal('fetch', 'ask of core/request with a call of src/resources'),
        forbidGlobal('localStorage', 'core/storage'),
        forbidGlobal('alert', 'showModal of core/dialogs'),
        forbidGlobal('confirm', 'confirm of core/dialogs'),
      ],
      'vue/no-restricted-html-elements': ['error', ...wrappedWidgets],
    },
  },
  {
    files: ['src/**'],
    // These show pictures that each server has: the logo, and portraits of simulated logins.
    ignores: [
      'src/workshop/**',
      '**/*.test.ts',
      'src/phone/{oneTapPage,outsideLogin}.ts',
      'src/pages/about/**',
    ],
    rules: { 'own/pictures': 'error' },
  },
  {
    // A widget may stand in a form, which a button without a type would submit.
    files: ['src/components/**'],
    rules: { 'vue/html-button-has-type': 'error' },
  },
  {
    files: codeForAllSales,
    rules: {
      'vue/no-restricted-html-elements': [
        'error',
        ...wrappedWidgets,
        ...saleWidgets
          .filter(({ folder }) => folder !== MEMBER_CARD)
          .map(({ tag }) => ({ element: tag, message: namesNoSale })),
      ],
    },
  },
  {
    files: screens.map((folder) => `src/${folder}/**`),
    rules: {
      // File names tell a screen's own widgets, which begin with a capital, from screens, which don't.
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '^(\\.|@/(pages|plugins|subpack)/).*/([a-z][\\w-]*|\\w+-[\\w-]+)\\.vue$',
              message: layers.components,
              caseSensitive: true,
            },
          ],
        },
      ],
    },
  },
  {
    files: ['server/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            { regex: '^@/(?!resources/)', message: 'The servers share only src/resources with the app.' },
          ],
        },
      ],
    },
  },
  ...mallFolderOrder,
  {
    // A unit test may also check the later areas that use its file.
    files: ['**/*.test.ts'],
    rules: { 'import-x/no-restricted-paths': 'off' },
  },
  {
    // Tests expect the literal texts of a page, such as "¥5".
    files: ['tests/**'],
    rules: { 'own/money': 'off' },
  },
  {
    // These modules wrap the functions and widgets that all others must not use.
    files: ['src/core/{request,storage}.ts', 'src/phone/**', 'src/components/base/appPopup/**'],
    rules: { 'no-restricted-globals': 'off', 'vue/no-restricted-html-elements': 'off' },
  },
  prettier,
);
