// Stores are made from tables of fields. Pages mirror actions by name, so each name stands in a table once.
import { mapValues, set } from 'lodash-es';
import { reactive, toRef } from 'vue';
import { write, writeWarning } from '../log';

export interface Field<Value = unknown> {
  initial: Value;
  /** The name of the action, and of the mutation unless `mutation` names that. */
  action?: string;
  mutation?: string;
  /** Turns the action's payload into what the action commits. */
  commits?: (payload: never) => unknown;
  /** Turns the mutation's payload into what is stored. */
  stores?: (payload: never) => unknown;
  /** The name of a boolean field that flips with each commit, so that watchers notice a repeated payload. */
  flips?: string;
  /** Writes each step to the log, under this tag. */
  logTag?: string;
  hasGetter?: false;
}

export const field = <Value>(
  initial: Value,
  action?: string,
  rules?: Omit<Field, 'initial' | 'action'>,
): Field<Value> => ({ initial, action, ...rules });

type Fields = Record<string, Field>;
type Values = Record<string, unknown>;
export type StateOf<Table extends Fields> = { [Name in keyof Table]: Table[Name]['initial'] };

type Steps = Record<string, (payload: unknown) => void>;

interface StoreOptions<Root, Modules> {
  root: Root;
  /** All names in a module begin with its own: "ui/SET_IS_FULL_SCREEN". */
  modules: Modules;
  /** Actions that exist but do nothing. */
  idleActions?: string[];
  /** Begins the warning about a module that is registered twice. */
  logPrefix?: string;
}

export function buildStore<Root extends Fields, Modules extends Record<string, Fields>>({
  root,
  modules,
  idleActions = [],
  logPrefix = '',
}: StoreOptions<Root, Modules>) {
  const getters: Values = reactive({});
  const mutations: Steps = {};
  const actions: Steps = Object.fromEntries(idleActions.map((name) => [name, () => {}]));

  function add(fields: Fields, prefix = ''): Values {
    const values: Values = reactive(mapValues(fields, 'initial'));
    for (const [name, row] of Object.entries(fields)) {
      const { action, mutation = action, commits, stores, flips, logTag } = row;
      if (row.hasGetter !== false) getters[prefix + name] = toRef(() => values[name]);
      if (!action || !mutation) continue;
      mutations[prefix + mutation] = (payload) => {
        if (logTag && flips) write(`${logTag}${mutation}`, payload, values[flips]);
        values[name] = stores ? stores(payload as never) : payload;
        if (flips) values[flips] = !values[flips];
        if (logTag && flips) write(`${logTag}m${flips}`, values[flips]);
      };
      actions[prefix + action] = (payload) => {
        if (logTag) write(`${logTag} ${action}`, payload);
        mutations[prefix + mutation](commits ? commits(payload as never) : payload);
      };
    }
    return values;
  }

  const state = add(root);
  const registered = new Set<string>();
  function registerModule(path: string | string[], fields: Fields): void {
    const names = [path].flat();
    const key = names.join('.');
    if (registered.has(key)) writeWarning(`${logPrefix}警告: ${String(path)}已经被注册过`);
    registered.add(key);
    set(state, names, add(fields, `${names.join('/')}/`));
  }
  for (const [name, fields] of Object.entries(modules)) registerModule(name, fields);

  return {
    state: state as StateOf<Root> & { [Name in keyof Modules]: StateOf<Modules[Name]> },
    getters: getters as Readonly<Values>,
    registerModule,
    commit: (mutation: string, payload?: unknown): void => mutations[mutation](payload),
    dispatch: async (action: string, payload?: unknown): Promise<void> => actions[action](payload),
  };
}
