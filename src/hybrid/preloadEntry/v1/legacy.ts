// The oldest and smallest page API. No window uses it at present, and the main process answers none of its calls.
import { createQCefClient } from '../../render/legacy/QCefClient';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

window.QCefClient = createQCefClient(client);
