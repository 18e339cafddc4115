// Runs in the developer tool's page before its scripts.
import { makeJSBridge } from '../../sharedIPC/debugTool';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

Object.assign(window, { JSBridge: makeJSBridge(client), close: () => client.send('currentWindow', 'close') });
