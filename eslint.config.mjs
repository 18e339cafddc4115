/*
 * Sets the lint rules for three groups of files. TypeScript and Vue files get the type-checked
 * rules and the project's own layers rule. Vue files match a second entry too, and plain scripts
 * get just the basic rules.
 */
import eslint from '@eslint/js';
import vue from 'eslint-plugin-vue';
import tseslint from 'typescript-eslint';
import vueParser from 'vue-eslint-parser';
import { layers } from './tools/layers.mjs';

/**
 * Later entries win where several match a file, so the Vue entry must follow the general one: its
 * parser reads the component and hands the script to the TypeScript parser. For plain scripts, the
 * known globals are those of the Node process that runs the linter, plus four browser names. A
 * script that uses another browser global needs it added there, or the check for undefined names
 * reports it.
 */
export default tseslint.config(
  { ignores: ['node_modules', 'dist', '.local', 'test-results'] },
  {
    files: ['**/*.{ts,vue}'],
    extends: [eslint.configs.recommended, ...tseslint.configs.recommendedTypeChecked],
    languageOptions: {
      parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname, extraFileExtensions: ['.vue'] },
    },
    plugins: { client: { rules: { layers } } },
    rules: {
      'client/layers': 'error',
      '@typescript-eslint/consistent-type-imports': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/require-await': 'off',
      '@typescript-eslint/restrict-template-expressions': 'off',
      'no-console': ['error', { allow: ['warn', 'error'] }],
    },
  },
  {
    files: ['**/*.vue'],
    extends: [vue.configs['flat/recommended']],
    languageOptions: { parser: vueParser, parserOptions: { parser: tseslint.parser } },
    rules: {
      // Prettier takes care of the layout, and the type checker finds unknown names.
      ...vue.configs['no-layout-rules'].rules,
      'no-undef': 'off',
      'vue/block-lang': ['error', { script: { lang: 'ts' } }],
      'vue/component-api-style': ['error', ['script-setup']],
    },
  },
  {
    files: ['**/*.mjs', 'app/static/**/*.js'],
    extends: [eslint.configs.recommended],
    languageOptions: {
      globals: Object.fromEntries(
        [...Object.getOwnPropertyNames(globalThis), 'window', 'document', 'location', 'localStorage'].map((name) => [
          name,
          'readonly',
        ]),
      ),
    },
  },
);
