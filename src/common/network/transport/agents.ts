import { readFileSync } from 'node:fs';
import { Agent as PlainAgent, type AgentOptions } from 'node:http';
import { Agent as SecureAgent } from 'node:https';
import { createSecureContext, getCACertificates } from 'node:tls';
import { once } from 'lodash-es';
import { runtimeConfig } from '@/config/runtimeConfig';

export type Protocol = 'http:' | 'https:';

/**
 * The trusted certificates. Virus scanners and schools that open secure connections add their own authority to the
 * system's, which Node.js does not trust by itself. All are read only once, because this takes longer than a connection.
 */
export const trusted = once(() => {
  const files = (runtimeConfig.trust ?? []).map((file) => readFileSync(file, 'utf8'));
  const ca = [...new Set([...getCACertificates('default'), ...getCACertificates('system'), ...files])];
  return { secureContext: createSecureContext({ ca }) };
});

const make = {
  'http:': (options: AgentOptions) => new PlainAgent(options),
  'https:': (options: AgentOptions) => new SecureAgent({ ...options, ...trusted(), rejectUnauthorized: true }),
};

/**
 * A record that is sent just when the server closes its kept connection is lost. So connections are closed earlier: after
 * this time, or before the time that the server names. Without a limit of its own, Node.js ignores the server's.
 */
const MOST_IDLE_MS = 50_000;

const agents = new Map<string, PlainAgent>();

/** Connections that wait for their next request do not keep the process alive. */
export function agentFor(protocol: Protocol, keepAlive: boolean): PlainAgent {
  const name = `${protocol}${keepAlive}`;
  let agent = agents.get(name);
  if (!agent) {
    agent = make[protocol]({ keepAlive, timeout: MOST_IDLE_MS });
    agents.set(name, agent);
  }
  return agent;
}
