// Runs in the frames of a view's pages, which have no page API of their own.
import { standInForParent } from '../../render/v2/compatible/standInParent';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

standInForParent(client);
