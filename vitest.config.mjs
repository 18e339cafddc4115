import { defineConfig } from 'vitest/config';
import { viteSettings } from './tools/applications.mjs';

const roads = {
  include: ['test/roads/**/*.test.ts'],
  maxWorkers: 4,
  // A browser on a busy machine can stall for very long, so a road that fails runs once more. `npm test` names these.
  retry: 1,
  globalSetup: ['./test/support/built.mjs', './test/support/profile.ts'],
};

export default defineConfig({
  ...(await viteSettings()),
  test: {
    // What a test prints is shown only when it fails.
    silent: 'passed-only',
    // Long, because a busy machine is slow. Only tests that fail wait for the whole time.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    // Bundled once, since each test file would otherwise read its 600 modules.
    deps: { optimizer: { ssr: { enabled: true, include: ['lodash-es'] } } },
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
          ...roads,
          name: 'roads',
          // The roads run after the units, since browsers suffer most when the machine is busy.
          sequence: { groupOrder: 1 },
        },
      },
      {
        // The same roads with the Windows client.
        extends: true,
        test: {
          ...roads,
          name: 'windows',
          env: { ROADS_ON: 'windows' },
          testTimeout: 180_000,
          hookTimeout: 180_000,
          setupFiles: ['./test/support/windows/patience.ts'],
          sequence: { groupOrder: 2 },
          globalSetup: [...roads.globalSetup, './test/support/windows/wine.mjs'],
        },
      },
    ],
  },
});
