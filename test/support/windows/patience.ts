// Multiplies the time limits that roads set themselves, because the Windows client is slower under Wine.
import { vi } from 'vitest';
import { slowness } from './client';

const { setConfig } = vi;
vi.setConfig = ({ testTimeout, hookTimeout, ...others }) =>
  setConfig({
    ...others,
    ...(testTimeout && { testTimeout: testTimeout * slowness }),
    ...(hookTimeout && { hookTimeout: hookTimeout * slowness }),
  });
