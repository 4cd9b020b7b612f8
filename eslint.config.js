import prettier from 'eslint-config-prettier';
import vue from 'eslint-plugin-vue';
import globals from 'globals';
import ts from 'typescript-eslint';

/** A facility that has one home, and what to use instead elsewhere. */
const only = (name, instead) => ({ name, message: `Use ${instead}.` });

const screens = {
  group: ['@/pages/*', '@/plugins/*', '@/subpack/*', '../*/**/*.vue'],
  message: 'Screens know each other by route: open one with openPage, and share widgets in src/components.',
};

export default ts.config(
  { ignores: ['dist', '.local', 'test-results', 'android', 'ios', 'src/components.d.ts'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  {
    languageOptions: {
      globals: { ...globals.browser, ...globals.node },
      parserOptions: { parser: ts.parser },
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
    },
  },
  {
    files: ['src/**'],
    rules: {
      'no-restricted-imports': ['error', { patterns: [screens] }],
      'no-restricted-globals': [
        'error',
        only('fetch', '$request, or a call of src/resources'),
        only('localStorage', '$storage'),
        only('alert', '$tips.showModal'),
        only('confirm', 'confirm of core/dialogs'),
      ],
      'vue/no-restricted-html-elements': [
        'error',
        { element: 'van-popup', message: 'Use app-popup: the back key closes it.' },
        { element: 'van-dialog', message: 'Use $tips.showModal.' },
        { element: 'van-button', message: 'Use app-button.' },
        { element: 'van-icon', message: 'Use an icon of the one set: i-ph-…' },
      ],
    },
  },
  {
    // The homes of these facilities.
    files: ['src/core/{request,storage,utils}.ts', 'src/phone/**', 'src/components/base/appPopup/**'],
    rules: { 'no-restricted-globals': 'off', 'vue/no-restricted-html-elements': 'off' },
  },
  prettier,
);
