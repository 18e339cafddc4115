export type Fields = Record<string, unknown>;

export interface SdkConfig {
  plat?: string;
  /** Id of the project; without it there are no rules. */
  zpID?: string;
  env?: 'development' | 'production' | 'gray';
  logUrl?: string;
  /** Sends beacons even if the hosting app accepts records. */
  logH5Flag?: boolean;
  debug?: boolean;
  /** Whether to record that the page is shown or hidden. */
  buildInTraking?: boolean;
  useLocalRules?: boolean;
  ruleDomain?: string;
  /** Holds records back until the hosting app has said whether it logs, for a second at most. */
  waitNativeCbkTimeout?: number;
  /** Lets the page's address start a test. Any outside link can write that address, so it is off unless asked for. */
  allowTestByAddress?: boolean;
}

export const DataType = { Global: 1, Event: 2, Network: 3, Context: 4 } as const;

export interface RuleTarget {
  ty: number;
  /** How many data pages to go back. */
  lb?: number;
  et?: string;
  eid?: string;
  /** Address of a request. */
  u?: string;
  /** Key path. */
  ks?: { t?: string; v: string | number }[] | null;
}

export interface Condition {
  tar: RuleTarget;
  /** `v` is the value to compare with. `t` converts the value that was read: "s" to a text, "n" to a number. */
  s?: { t?: string; v?: unknown };
  c: string;
}

export interface TrackRule {
  /** The event type and element id that the rule reacts to, and the pages on which it applies. */
  et: string;
  eid: string;
  ps: string[];
  cds: Condition[];
  fs: { fr: RuleTarget; to: string }[];
  /** The record's name, and its second label. */
  ln: string;
  lnc?: string;
  act?: string;
}

export interface EventRecord {
  ty: string;
  id: string;
  pid: string;
  t: number;
  ext: Fields;
}

/** How far a record has come, for the test platform. Empty outside a test. */
export interface StageEntry {
  gid?: string;
  data?: { SegId: string; SegT: string; name: string };
}

/** What the SDK reads and writes on the window. */
export interface TrackedWindow {
  /** If this is set before the SDK loads, the SDK configures and starts itself. */
  __bd_zpID?: string;
  __bd_env?: SdkConfig['env'];
  __vis__zpid?: string;
  fePageResume?: (...values: unknown[]) => unknown;
  fePagePause?: (...values: unknown[]) => unknown;
}

export const tracked = window as TrackedWindow;

export const isRecord = (value: unknown): value is Fields =>
  Object.prototype.toString.call(value) === '[object Object]';

export function parsed(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}
