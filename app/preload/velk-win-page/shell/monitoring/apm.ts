// Sets the monitoring agent up from the user agent and the page's path.
import { settings } from '../settings';
import { Agent, type AgentConfig } from './agent';

declare global {
  interface Window {
    apm_disable?: unknown;
    /** Replaces the page's id. A function gets the id and returns another. */
    apm_pid?: string | ((pid: string) => string);
  }
}

let agent: Agent | undefined;

const inUserAgent = (pattern: RegExp): string => pattern.exec(navigator.userAgent)?.[1] ?? '';
const versions = () => ({ vcname: inUserAgent(/_vcname\/(\d+\.\d+\.\d+)/), vc: inUserAgent(/_vc\/(\d+)/) });

export function agentConfig(path: string): AgentConfig {
  const [file = '', folder = ''] = path.split('/').reverse();
  const packaged = /^(.*?)(-.{8})?-hycache\.\w+$/.exec(file)?.[1];
  const pid = packaged ? `krv://${folder}/page/${packaged}` : path;
  const { apm_pid: own } = window;
  const { vcname, vc } = versions();
  return {
    ...settings.monitoring,
    pid: typeof own === 'function' ? own(pid) : own || pid,
    userId: inUserAgent(/_cuid\/(\w+(?:\|0)?)/),
    moduleName: 'velk-win-page',
    sourceMap: true,
    pageview: { routeMode: 'hash' },
    env: 'prod',
    context: {
      hy_app: inUserAgent(/(\w+)_cuid\//),
      hy_vcname: vcname,
      hy_vc: vc,
      hy_module: folder,
      hy_os: inUserAgent(/(iphone|ipad)/i) ? 'ios' : inUserAgent(/(android)/i) ? 'android' : 'other',
    },
  };
}

export function startApm(): void {
  if (window.apm_disable || /headless/i.test(navigator.userAgent)) return;
  try {
    agent = new Agent(agentConfig(location.pathname));
    agent.start();
  } catch (error) {
    console.error('apm init error', error);
  }
}

/** In all other environments, including this one, the agent keeps the settings of its start. */
function configure(changes: Partial<AgentConfig>): void {
  if (['production', 'ship'].includes(settings.environment)) agent?.config(changes);
}

export const setApmPage = (route: { path: string }): void => configure({ pid: route.path });

export const setApmUser = ({ uid = '', uname }: { uid?: string | number; uname?: string }): void =>
  configure({ userId: uid, context: { ...versions(), uid, username: uname } });
