import { has, type Hosts, kindOf, type Standing } from '../rights';

/** Returns what the document in which this runs knows of itself. It cannot see whether the school has put it into a sandbox. */
export const ownStanding = (hosts: Hosts): Standing => ({
  kind: kindOf(self.origin, hosts),
  isTop: window.top === window,
  isBrought: [...location.ancestorOrigins].some((origin) => !has(kindOf(origin, hosts), 'bring')),
  isSandboxed: false,
});
