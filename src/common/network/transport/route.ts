import { isIP } from 'node:net';
import { runtimeConfig } from '@/config/runtimeConfig';

export interface Route {
  host: string;
  port: number;
}

export interface Place extends Route {
  /** The name that the server's certificate must contain. Without it, that is the host. */
  servername?: string;
}

/** Reads "host", "host:port" and "[::1]:port". */
export function parsePlace(text: string, port: number): Route {
  const [, bracketed, plain, ownPort] = /^(?:\[(.+)\]|([^:]+))(?::(\d+))?$/.exec(text) ?? [];
  const host = bracketed ?? plain;
  if (!host) throw new Error(`"${text}" names no host`);
  return { host, port: ownPort ? Number(ownPort) : port };
}

/** The browser uses this table, too, so "*" alone fits every name. In lists of the school's hosts it must not. */
const patternFits = (pattern: string, name: string): boolean =>
  pattern.startsWith('*') ? name.endsWith(pattern.slice(1)) : name === pattern;

/**
 * Returns where a name can be reached. The runtime file may lead names elsewhere, and the browser uses the same table.
 */
export function routeTo(name: string, port: number): Route {
  const places = Object.entries(runtimeConfig.resolve ?? {});
  const place = places.find(([pattern]) => patternFits(pattern, name) || patternFits(pattern, `${name}:${port}`));
  return place ? parsePlace(place[1], port) : { host: name, port };
}

/** Returns where to connect for an address. */
export function placeOf({ protocol, hostname, port }: URL): Place {
  const name = hostname.replace(/^\[|\]$/g, '');
  const usualPort = protocol === 'https:' || protocol === 'wss:' ? 443 : 80;
  return { ...routeTo(name, Number(port) || usualPort), ...(isIP(name) ? {} : { servername: name }) };
}
