// The login SDK: signs a pupil in at the school's passport. `LoginSDK` needs no markup; `LoginPanel` fills an element.
import { LoginPanel as Panel } from './panel/LoginPanel';
import type { PanelCore, PanelOptions } from './panel/types';

export { LoginSDK } from './core/LoginSDK';
export type { LoginEvents, LoginResult, SdkConfig } from './core/types';
export { loginUtils } from './core/utils';
export type { PanelCore, PanelOptions };

/** `new LoginPanel()` returns the panel's core, the only thing that pages talk to. */
function LoginPanel(options: PanelOptions = {}): PanelCore {
  return new Panel(options).start();
}

export default LoginPanel as unknown as new (options?: PanelOptions) => PanelCore;
