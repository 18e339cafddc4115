import { debugConsole } from './DebugConsole';
import { DataType, type EventRecord, type Fields, type RuleTarget } from './types';

/** How many events are kept per element. Rules read only the latest, and a page may stay open all day. */
const MOST_OF_A_KIND = 20;

export interface DataPage {
  pid: string;
  st: number;
  et: number;
  /** By event type and element id, oldest first. */
  events: Map<string, Map<string, EventRecord[]>>;
  networks: Map<string, Fields[]>;
  contexts: Fields;
}

export function entryOf<Value>(map: Map<string, Value>, key: string, fresh: () => Value): Value {
  if (!map.has(key)) map.set(key, fresh());
  return map.get(key)!;
}

function append<Item>(lists: Map<string, Item[]>, key: string, item: Item): void {
  const list = entryOf(lists, key, () => []);
  if (list.push(item) > MOST_OF_A_KIND) list.shift();
}

/** Holds the fields that every record carries, and what has happened on the page. */
export class DataPoolManager {
  /** Beacons list their fields in this order. */
  // prettier-ignore
  readonly $global: Fields = {
    paid: '-1', un: '', i: '', fr: 'others', mc: '', sv: '', s: '', l: 'others', channel: '', av: '', op: '',
    sdkVersion: '', ip: '', plat: '', pageUUID: '', act: '', sdkType: 'h5', conVersion: '',
  };
  readonly dataPool = { gl: this.$global, dp: [] as DataPage[] };

  get $currentPage(): DataPage | undefined {
    return this.getDataPage();
  }

  get $common(): Fields {
    return { pageUUID: this.$currentPage?.pid ?? '' };
  }

  appendDataPage(pid = ''): DataPage {
    const page = { pid, st: Date.now(), et: 0, events: new Map(), networks: new Map(), contexts: {} };
    this.dataPool.dp.push(page);
    return page;
  }

  /** `back` counts from the newest page. */
  getDataPage = (back = 0): DataPage | undefined => this.dataPool.dp.at(-1 - back);
  /** @offered */
  getCurrentDataPage = (): DataPage | undefined => this.getDataPage();

  setGlobal(params: Fields): void {
    Object.assign(this.$global, params);
  }

  setData<Data extends object>(type: number, data: Data, page = this.$currentPage!): Data {
    const { ty, id, uri } = data as EventRecord & { uri: string };
    const events = () => entryOf(page.events, ty, () => new Map<string, EventRecord[]>());
    if (type === DataType.Global) this.setGlobal(data as Fields);
    else if (type === DataType.Context) Object.assign(page.contexts, data);
    else if (type === DataType.Event) append(events(), id, data as EventRecord);
    else if (type === DataType.Network) append(page.networks, uri, data as Fields);
    else debugConsole.error('Invalid DataType.');
    return data;
  }

  getData({ ty, lb, et = '', eid = '', u = '', ks }: RuleTarget, page = this.getDataPage(lb)): unknown {
    const roots: Record<number, unknown> = {
      [DataType.Global]: this.$global,
      [DataType.Event]: this.searchEvent(page, et, eid),
      [DataType.Network]: this.searchNetwork(page, u),
      [DataType.Context]: page?.contexts,
    };
    return this.access(roots[ty], ks);
  }

  /** Returns "" if there is no such value. */
  access(root: unknown, steps?: RuleTarget['ks']): unknown {
    if (!root || Object.keys(root).length === 0) return '';
    return (steps ?? []).reduce<unknown>((value, { v }) => (value as Fields | undefined)?.[v], root) ?? '';
  }

  searchEvent = (page: DataPage | undefined, et: string, eid: string) => page?.events.get(et)?.get(eid)?.at(-1);
  searchNetwork = (page: DataPage | undefined, uri: string) => page?.networks.get(uri)?.at(-1);
}
