// Stores are made from tables of fields. Pages mirror actions by name, so each name stands in a table once.
import { mapValues } from 'lodash-es';
import { createStore, type Module, type Store } from 'vuex';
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

function moduleOf(fields: Fields) {
  const module = { state: mapValues(fields, 'initial'), getters: {}, mutations: {}, actions: {} } as Required<
    Module<Values, Values>
  >;
  for (const [name, row] of Object.entries(fields)) {
    const { action, mutation = action, commits, stores, flips, logTag } = row;
    if (row.hasGetter !== false) module.getters[name] = (state) => state[name];
    if (!action || !mutation) continue;
    module.mutations[mutation] = (state, payload: unknown) => {
      if (logTag && flips) write(`${logTag}${mutation}`, payload, state[flips]);
      state[name] = stores ? stores(payload as never) : payload;
      if (flips) state[flips] = !state[flips];
      if (logTag && flips) write(`${logTag}m${flips}`, state[flips]);
    };
    module.actions[action] = ({ commit }, payload: unknown) => {
      if (logTag) write(`${logTag} ${action}`, payload);
      commit(mutation, commits ? commits(payload as never) : payload);
    };
  }
  return module;
}

interface StoreOptions<Root, Modules> {
  root: Root;
  /** Each under its own namespace. */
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
  const options = moduleOf(root);
  for (const name of idleActions) options.actions[name] = () => {};
  const store = createStore<Values>({
    ...options,
    modules: mapValues(modules, (fields) => ({ ...moduleOf(fields), namespaced: true })),
  });

  const register = store.registerModule.bind(store);
  const registered = new Set<string>();
  store.registerModule = (path: string | string[], ...rest) => {
    const key = [path].flat().join('.');
    if (registered.has(key)) writeWarning(`${logPrefix}警告: ${String(path)}已经被注册过`);
    registered.add(key);
    register([path].flat(), ...rest);
  };
  return store as unknown as Store<StateOf<Root> & { [Name in keyof Modules]: StateOf<Modules[Name]> }>;
}
