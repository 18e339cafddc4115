import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

const folder = (path) => fileURLToPath(new URL(path, import.meta.url));

export default defineConfig({
  resolve: {
    alias: { '@school': folder('./school'), '@test': folder('./test'), '@': folder('./src') },
  },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'units',
          include: ['{src,school,tools,app}/**/*.test.ts'],
          setupFiles: ['./test/support/unitSetup.ts'],
        },
      },
      {
        // Each road starts the built client in a real browser.
        extends: true,
        test: {
          name: 'roads',
          include: ['test/roads/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 4,
          // A browser on a busy machine can stall beyond any patience. The second time counts, and the report tells it.
          retry: 1,
          // After the units: a busy machine slows browsers most.
          sequence: { groupOrder: 1 },
          globalSetup: ['./test/support/profile.ts'],
        },
      },
    ],
  },
});
