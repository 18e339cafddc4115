import { define } from '@kit/widgets/base/registry';

/** The page API, or in a plain browser something that does nothing. */
type Client = Pick<NonNullable<typeof window.KCefClient>, 'invokeMethod' | 'addEventListener'>;

function substitute(): Client {
  console.warn('KCefClient is undefined');
  return { invokeMethod: () => undefined, addEventListener: () => undefined };
}

export const client: Client = window.KCefClient ?? substitute();

define('win-client-player:widget/common/config/config', () => ({ KCefClient: client }));
