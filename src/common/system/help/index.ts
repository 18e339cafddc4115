export { ContentTracing } from './contentTracing';
export { SwitchTest, switchTest } from './switchTest';
