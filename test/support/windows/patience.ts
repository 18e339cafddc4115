// Roads that set limits of their own get longer ones on Windows.
import { vi } from 'vitest';
import { slowness } from './client';

const { setConfig } = vi;
vi.setConfig = ({ testTimeout, hookTimeout, ...others }) =>
  setConfig({
    ...others,
    ...(testTimeout && { testTimeout: testTimeout * slowness }),
    ...(hookTimeout && { hookTimeout: hookTimeout * slowness }),
  });
