import { Agent as PlainAgent, type AgentOptions } from 'node:http';
import { Agent as SecureAgent } from 'node:https';

export type Protocol = 'http:' | 'https:';

const make = {
  'http:': (options: AgentOptions) => new PlainAgent(options),
  'https:': (options: AgentOptions) => new SecureAgent({ ...options, rejectUnauthorized: true }),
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
