import { host } from '@/host/shell';

type Raise = (event: string, args: unknown[]) => void;

/** Where events can be raised: the system's own, and the client's buses. */
const places: Record<string, Raise> = {
  power: (event) => void host.power.emit(event as 'suspend'),
};

export function raise(where: string, event: string, args: unknown[]): void {
  const place = places[where];
  if (!place) throw new Error(`no events of "${where}"`);
  place(event, args);
}
