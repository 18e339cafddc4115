import { consoleAction, redact } from '@/logger';
import { initState, type AppStateGroups, type IAppStoreGroupEnum } from './appStateGroups';

export { IAppStoreGroupEnum } from './appStateGroups';

type Group = IAppStoreGroupEnum;
type Immutable<Value> = Value extends object ? { readonly [Name in keyof Value]: Immutable<Value[Name]> } : Value;
type Snapshot = Immutable<AppStateGroups>;
/** Members that replace those of a group. Read-only records are accepted too. */
type Change<Name extends Group> = Partial<Immutable<NonNullable<AppStateGroups[Name]>>>;

const isPlain = (value: object) => [Object.prototype, null].includes(Object.getPrototypeOf(value) as object | null);

/** Returns a copy of plain data that nobody can change. The caller's own record is not frozen. */
function frozen<Value>(value: Value): Value;
function frozen(value: unknown): unknown {
  if (Array.isArray(value)) return Object.freeze(value.map((one: unknown) => frozen(one)));
  if (typeof value !== 'object' || value === null || !isPlain(value)) return value;
  return Object.freeze(Object.fromEntries(Object.entries(value).map(([name, one]) => [name, frozen(one as unknown)])));
}

/** The current user and the class in progress. Every change makes a new snapshot, and earlier ones never change. */
export class AppState {
  private static instance: AppState | undefined;

  private state: Snapshot | undefined;

  static getInstance(): AppState {
    return (this.instance ??= new AppState());
  }

  _bootstrap(): void {
    this.state = frozen(initState());
  }

  _getState(): Snapshot;
  _getState<Name extends Group>(group: Name): Snapshot[Name];
  _getState(group?: Group): unknown {
    if (!this.state) throw new Error('app state is not set up');
    return group ? this.state[group] : this.state;
  }

  /** Replaces the group's members that are in `state`. With `clear`, replaces the whole group. */
  _setState<Name extends Group>(group: Name, state: Change<Name>, clear = false): void {
    const before = clear ? {} : this._getState(group);
    const next = Object.freeze({ ...before, ...frozen(state) });
    this.state = Object.freeze({ ...this._getState(), [group]: next });
  }

  _getUserState = () => this._getState('userInfo');
  _getRoomState = () => this._getState('roomInfo');
  _setUserState = (state: Change<'userInfo'>) => this.change('userInfo', state);
  _setRoomState = (state: Change<'roomInfo'>, clear = false) => this.change('roomInfo', state, clear);

  // @offered: all that follows.

  _getClientState = () => this._getState('clientState');
  _getHomeState = () => this._getState('homeInfo');
  _getMetricState = () => this._getState('metricInfo');
  _getUpgradeState = () => this._getState('upgradeState');
  _setClientState = (state: Change<'clientState'>) => this.change('clientState', state);
  _setHomeState = (state: Change<'homeInfo'>) => this.change('homeInfo', state);
  _setMetricState = (state: Change<'metricInfo'>) => this.change('metricInfo', state);
  _setUpgradeState = (state: Change<'upgradeState'>) => this._setState('upgradeState', state);

  // These do nothing, because the state begins anew with every run.
  _reset(): void {}
  _state2Local(): void {}
  _local2State(): void {}

  private change<Name extends Group>(group: Name, state: Change<Name>, clear = false): void {
    this._setState(group, state, clear);
    consoleAction('========stateChange=========', redact(this._getState(group)));
  }
}

export const appState = AppState.getInstance();
