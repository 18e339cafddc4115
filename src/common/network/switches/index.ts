export { ApmSwitchMatch, type Query } from './apmSwitchMatch';
export type { PellamReply, SarrowReply, Switch } from './services';
