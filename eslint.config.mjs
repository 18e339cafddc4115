import eslint from '@eslint/js';
import tseslint from 'typescript-eslint';
import { layers } from './tools/layers.mjs';

export default tseslint.config(
  { ignores: ['node_modules', 'dist', '.local', 'test-results', 'app/static/**/vendor'] },
  {
    files: ['**/*.ts'],
    extends: [eslint.configs.recommended, ...tseslint.configs.recommendedTypeChecked],
    languageOptions: { parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname } },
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
