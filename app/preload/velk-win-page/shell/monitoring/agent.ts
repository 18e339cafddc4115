// The performance-monitoring agent. It reports how fast the page has loaded, which routes were visited, and uncaught
// errors. It is part of the application, so that no outside script can use the page API.

export interface AgentConfig {
  /** Where reports go. */
  domain: string;
  aid: number;
  /** The page's id. */
  pid: string;
  userId: string | number;
  moduleName: string;
  env: string;
  release: string;
  sourceMap: boolean;
  pageview: { routeMode: 'hash' };
  context: Record<string, unknown>;
}

/** A page that fails in a loop must not flood the service. */
const MOST_ERRORS = 20;

export class Agent {
  private errors = 0;
  private route?: string;

  constructor(private settings: AgentConfig) {}

  config({ context, ...changes }: Partial<AgentConfig>): void {
    this.settings = { ...this.settings, ...changes, context: { ...this.settings.context, ...context } };
  }

  start(): void {
    new PerformanceObserver((list) => {
      for (const { name, startTime } of list.getEntries()) this.report('paint', { name, ms: Math.round(startTime) });
    }).observe({ type: 'paint', buffered: true });
    // Messages can contain a pupil's data. The kind and the place are enough to find the fault.
    window.addEventListener('error', ({ error, filename, lineno, colno }) => {
      const place = `${filename.split('?')[0]}:${lineno}:${colno}`;
      if (++this.errors <= MOST_ERRORS) this.report('error', { name: (error as Error | null)?.name, place });
    });
    // The router changes the hash without a "hashchange" event.
    (window as { navigation?: EventTarget }).navigation?.addEventListener('currententrychange', () => this.viewed());
  }

  private viewed(): void {
    const route = location.hash.slice(1).split('?')[0];
    if (route !== this.route && route.length > 1) this.report('pageview', { route });
    this.route = route;
  }

  private report(type: string, detail: object): void {
    const { domain, ...common } = this.settings;
    navigator.sendBeacon(domain, JSON.stringify({ ...common, type, detail, time: Date.now() }));
  }
}
