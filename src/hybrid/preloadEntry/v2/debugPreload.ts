// Runs before the scripts of the developer tool's page.
import { makeJSBridge } from '../../sharedIPC/debugTool';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

Object.assign(window, { JSBridge: makeJSBridge(client), close: () => client.send('currentWindow', 'close') });
