import { readdirSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import prettier from 'eslint-config-prettier';
import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript';
import importX from 'eslint-plugin-import-x';
import vue from 'eslint-plugin-vue';
import globals from 'globals';
import ts from 'typescript-eslint';

/** A facility that has one home, and what to use instead elsewhere. */
const only = (name, instead) => ({ name, message: `Use ${instead}.` });

/** Widgets of the library that have one of our own before them. */
const notOurs = [
  { element: 'van-popup', message: 'Use app-popup: the back key closes it.' },
  { element: 'van-dialog', message: 'Use showModal of core/dialogs.' },
  { element: 'van-button', message: 'Use app-button.' },
  { element: 'van-icon', message: 'Use an icon of the one set: i-ph-…' },
];

/** Two literals are one: cut in two, nobody can know why, and misspelt fields go unseen. */
const noSpreadLiteral = [
  'error',
  {
    selector: 'SpreadElement > :matches(ObjectExpression, ArrayExpression, TSAsExpression > ArrayExpression)',
    message: 'Write the entries where the literal stands, one a line where they do not fit.',
  },
];

/** Servers write the same sum as 5, "5.00" or not at all: what follows a "¥" is written by one of these. */
const writesMoney = ['moneyText', 'centsText', 'sentText', 'short', 'shortAmount', 'Number'];
const money = {
  create(context) {
    const { sourceCode } = context;
    const isWritten = ({ type, callee, consequent, alternate }) =>
      type === 'ConditionalExpression'
        ? isWritten(consequent) && isWritten(alternate)
        : writesMoney.includes(callee?.name);
    const check = (said) => {
      // Between the two there may be tags.
      const before = sourceCode.text.slice(0, said.range[0]).slice(-200);
      if (/[¥￥](<[^>]*>|[\s>{$])*$/.test(before) && !isWritten(said))
        context.report({
          node: said,
          message: 'Write money with moneyText or yuanText, and whole figures with short.',
        });
    };
    const inText = { TemplateLiteral: ({ expressions }) => expressions.forEach(check) };
    const inView = {
      ...inText,
      'VElement > VExpressionContainer': ({ expression }) => expression && check(expression),
    };
    return sourceCode.parserServices.defineTemplateBodyVisitor?.(inView, inText) ?? inText;
  },
};

/** Our servers have both, so that nobody would see it here. All of a file is read: styles name pictures, too. */
const pictures = {
  create: (context) => ({
    Program() {
      const { sourceCode } = context;
      for (const { index } of sourceCode.text.matchAll(/\/images\//g))
        context.report({
          loc: sourceCode.getLocFromIndex(index),
          message: "What lies in /images is the local servers' own: the app's pictures are in public/static.",
        });
    },
  }),
};

/** The rooms of the app: each imports only those before it. */
const rooms = {
  resources:
    'Records, their rules and calls know nothing of the app: what needs it belongs into components/AREA.',
  core: 'Requests, pages, dialogs and lists know no record and no phone: hand them over, or move up.',
  phone: 'What the phone can do knows no record.',
  store:
    'The store only holds what screens share: being logged in is in session, the rest in components/AREA.',
  session: 'What only logged-in people can do belongs into components/AREA or the screen.',
  links: 'A link opens a page by its route.',
  components: 'Screens know each other by route: open one with openPage, and share widgets in components.',
  everyPage: 'What every page has knows none of them.',
};
const screens = ['pages', 'plugins', 'subpack', 'workshop'];
const order = [...Object.keys(rooms), ...screens];
/** They start the app, and have it at work. */
const start = readdirSync('src').filter((file) => /\.(ts|vue)$/.test(file));

const noWayUp = [
  ...Object.entries(rooms).map(([room, message]) => ({
    target: `./src/${room}`,
    from: order.slice(order.indexOf(room) + 1).map((later) => `./src/${later}`),
    message,
  })),
  {
    target: order.map((room) => `./src/${room}`),
    from: start.map((file) => `./src/${file}`),
    message: 'What starts the app is asked by nobody: move what others need into one of the rooms.',
  },
  {
    target: screens.map((room) => `./src/${room}`),
    from: './src/everyPage',
    message: 'What every page has is there without being asked.',
  },
];

/** The areas, on all sides of the system: each knows those before it, and its neighbours. */
const areas = [
  ['base'],
  ['town'],
  ['account', 'community', 'recycling'],
  ['mall'],
  ['storefront'],
  ['office'],
];
const sides = ['src/resources', 'src/components', 'server'];
const noLaterArea = areas.slice(0, -1).map((some, at) => ({
  target: sides.flatMap((side) => some.map((area) => `./${side}/${area}`)),
  from: sides.flatMap((side) =>
    areas.slice(at + 1).flatMap((later) => later.map((area) => `./${side}/${area}`)),
  ),
  message: `Areas know those before them (${areas.flat().join(', ')}): move it, or let the later one join in as sales do.`,
}));

/** The rooms of the mall's server, from the ground up; its own files lie below all of them. */
const mallRooms = [
  ['goods'],
  ['people'],
  ['posters'],
  ['earning'],
  ['orders'],
  ['counter'],
  ['pages'],
  ['community', 'plugins'],
];
const noLaterRoom = (files, later, message) => ({
  files,
  ignores: ['**/*.test.ts'],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      {
        patterns: [
          { regex: `^(\\.\\.?|[./]+/mall)/(${later.flat().join('|')})/`, allowTypeImports: true, message },
        ],
      },
    ],
  },
});
const mallOrder = [
  noLaterRoom(
    ['server/mall/*.ts'],
    mallRooms,
    "What all rooms read knows none of them: let the room join in by 'plugins', or move this there.",
  ),
  ...mallRooms.slice(0, -1).map((some, at) =>
    noLaterRoom(
      some.map((room) => `server/mall/${room}/*.ts`),
      mallRooms.slice(at + 1),
      `Rooms know those before them (${mallRooms.flat().join(', ')}): move it, or let the later one join in.`,
    ),
  ),
];

/** Who asks the entry of whatever sale there is. */
const sellsAll = [
  'src/resources/mall/!(plugins|community)/**',
  'src/resources/mall/*.ts',
  'src/components/mall/!(plugins|community)/**',
  'src/{resources,components}/office/**',
  'src/pages/**',
  'src/plugins/mch/mch/**',
];
const namesNoSale = 'The mall names no sale: add what it has to know to SaleEntry in resources/mall/sale.ts.';

/** The widgets of single sales, by the tags that views have for them; what several use has a folder of its own name. */
const saleWidgets = ['plugins', 'community'].flatMap((room) =>
  readdirSync(`src/components/mall/${room}`, { recursive: true, encoding: 'utf8' })
    .filter((file) => /^[a-z]\w*\.vue$/.test(basename(file)))
    .map((file) => ({ name: basename(file, '.vue'), folder: basename(dirname(file)) }))
    .filter(({ name, folder }) => name !== folder)
    .map(({ name, folder }) => ({
      folder,
      tag: name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`),
    })),
);
/** Goods and people of the whole mall have the member card, whatever is on sale. */
const MEMBER_CARD = 'vip_card';

/** The mall and its offices ask the entry of whatever sale there is. */
const noSaleByName = [
  {
    target: sellsAll.map((files) => `./${files}`),
    from: ['./src/resources/mall/plugins', './src/resources/mall/community'],
    // What several sales are made of is none.
    except: ['./index.ts', './prizeGames.ts'],
    message: namesNoSale,
  },
  {
    target: sellsAll.map((files) => `./${files}`),
    from: ['./src/components/mall/plugins', './src/components/mall/community'],
    // These find the parts of whatever sale there is.
    except: ['./goodsPart.ts', './orderParts.ts', `./${MEMBER_CARD}`],
    message: namesNoSale,
  },
  {
    target: './server/office/*.ts',
    from: ['./server/mall/plugins', './server/mall/community'],
    message: 'An office names no sale: add what it has to know to Sale in server/mall/sale.ts.',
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
      // The compiler sees both better.
      'no-undef': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'vue/multi-word-component-names': 'off',
      // An absent property has its own meaning in many places.
      'vue/require-default-prop': 'off',
      // Page templates of the mall name theirs in snake case.
      'vue/prop-name-casing': 'off',
      'no-restricted-syntax': noSpreadLiteral,
      'vue/no-restricted-syntax': noSpreadLiteral,
      'own/money': 'error',
      'import-x/no-cycle': 'error',
      'import-x/first': 'error',
      'import-x/no-duplicates': 'error',
      'import-x/no-restricted-paths': ['error', { zones: [...noWayUp, ...noLaterArea, ...noSaleByName] }],
    },
  },
  {
    files: ['src/**'],
    rules: {
      'no-restricted-globals': [
        'error',
        only('fetch', 'ask of core/request with a call of src/resources'),
        only('localStorage', 'core/storage'),
        only('alert', 'showModal of core/dialogs'),
        only('confirm', 'confirm of core/dialogs'),
      ],
      'vue/no-restricted-html-elements': ['error', ...notOurs],
    },
  },
  {
    files: ['src/**'],
    // The logo, the agreements and the faces of made-up people are the server's.
    ignores: [
      'src/workshop/**',
      '**/*.test.ts',
      'src/phone/{oneTapPage,outsideLogin}.ts',
      'src/pages/about/**',
    ],
    rules: { 'own/pictures': 'error' },
  },
  {
    // No widget knows what it will stand in: without a type its button sends the form around it.
    files: ['src/components/**'],
    rules: { 'vue/html-button-has-type': 'error' },
  },
  {
    files: sellsAll,
    rules: {
      'vue/no-restricted-html-elements': [
        'error',
        ...notOurs,
        ...saleWidgets
          .filter(({ folder }) => folder !== MEMBER_CARD)
          .map(({ tag }) => ({ element: tag, message: namesNoSale })),
      ],
    },
  },
  {
    files: screens.map((room) => `src/${room}/**`),
    rules: {
      // A screen's parts have names with a capital, and its helpers none of a screen's.
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '^(\\.|@/(pages|plugins|subpack)/).*/([a-z][\\w-]*|\\w+-[\\w-]+)\\.vue$',
              message: rooms.components,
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
  ...mallOrder,
  {
    // Tests look at what an area is to others.
    files: ['**/*.test.ts'],
    rules: { 'import-x/no-restricted-paths': 'off' },
  },
  {
    // They say what stands on the page, letter by letter.
    files: ['tests/**'],
    rules: { 'own/money': 'off' },
  },
  {
    // The homes of these facilities.
    files: ['src/core/{request,storage}.ts', 'src/phone/**', 'src/components/base/appPopup/**'],
    rules: { 'no-restricted-globals': 'off', 'vue/no-restricted-html-elements': 'off' },
  },
  prettier,
);
