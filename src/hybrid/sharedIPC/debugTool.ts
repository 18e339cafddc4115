import type { Openable } from '@/debug/requests';
import type { PageMessenger } from './messenger';

export interface InspectedPage {
  id: number;
  pid: number;
  url: string;
}

/** The object `JSBridge` of the developer tool's page. */
export function makeJSBridge(client: Pick<PageMessenger, 'invoke'>) {
  const ask = <Answer>(name: string, ...args: unknown[]) =>
    client.invoke(`debugTool/${name}`, ...args) as Promise<Answer>;
  return {
    getNowBV: () => ask<(InspectedPage & { name: string })[]>('getNowBV'),
    getNowBW: () => ask<InspectedPage & { title: string }>('getNowBW'),
    toggleNowWin: () => ask<true>('ToggleNowWin'),
    toggleBV: (id: number) => ask<true>('ToggleBV', id),
    openDemoCaseWindow: () => ask<undefined>('openDemoCaseWindow'),
    openSignalWindow: () => ask<undefined>('openSignalWindow'),
    openPath: (name: Openable) => ask<true>('openPath', name),
    startTrace: () => ask<string>('startTrace'),
  };
}

export type JSBridge = ReturnType<typeof makeJSBridge>;
