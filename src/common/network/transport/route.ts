import { runtimeConfig } from '@/config';

export interface Route {
  host: string;
  port: number;
}

const patternFits = (pattern: string, name: string): boolean =>
  pattern.startsWith('*') ? name.endsWith(pattern.slice(1)) : name === pattern;

/** Where a name is reached. The runtime file may lead names elsewhere; the browser follows the same table. */
export function routeTo(name: string, port: number): Route {
  const places = Object.entries(runtimeConfig.resolve ?? {});
  const place = places.find(([pattern]) => patternFits(pattern, name) || patternFits(pattern, `${name}:${port}`));
  if (!place) return { host: name, port };
  const [, bracketed, plain, ownPort] = /^(?:\[(.+)\]|([^:]+))(?::(\d+))?$/.exec(place[1]) ?? [];
  const host = bracketed ?? plain;
  if (!host) throw new Error(`"${place[1]}" is no address for ${name}`);
  return { host, port: ownPort ? Number(ownPort) : port };
}
