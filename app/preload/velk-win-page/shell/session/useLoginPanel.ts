// Connects the overlay with the login SDK.
import { onMounted, ref, watch } from 'vue';
import LoginPanel, { type LoginResult } from '../../sdk/login';
import { onBus } from '../eventBus';
import { pageStorage } from '../storage';
import { loggedEvents, sdkConfig, showLogin } from './loginSdk';
import { startSession } from './session';

const EYE_ACTIVE = 'eye-active';
const WRONG_PASSWORD = '密码输入错误';

const inPanel = (selector: string): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>(`#krv_login ${selector}`),
];

function loginSuccess(reply?: LoginResult): void {
  if (reply?.errNo !== 0) return;
  showLogin.value = false;
  void startSession(reply.data?.ravozo ?? '');
}

/** The line with the check box is above a view's links, or in their place. */
const BOTTOM = { aboveLinks: 68, alone: 26 };

function hideLinks(): void {
  const [links] = inPanel('.qLog__Active > .krvLogin__links');
  if (!links) return console.warn('登陆弹窗样式兼容失败');
  links.hidden = true;
}

export function useLoginPanel() {
  /** Whether the line with the check box is shown, and its distance from the bottom edge. */
  const isShow = ref(true);
  const autoBottom = ref(BOTTOM.aboveLinks);
  /** Without this tick, the client signs the pupil out at its next start. */
  const checked = ref(pageStorage.get('auto_login') !== 'false');
  watch(checked, (isChecked) => pageStorage.set('auto_login', String(isChecked)), { flush: 'sync' });
  let domList: HTMLElement[] = [];

  function viewChange({ to }: { to: string }): void {
    // Here, the password view does not offer a new password or an account.
    if (to === 'Login') hideLinks();
    isShow.value = inPanel('.krvLogin__signIn.qLog__Active').length > 0;
    const hasLinks = inPanel('.qLog__Active > .krvLogin__links:not([hidden])').length > 0;
    autoBottom.value = hasLinks ? BOTTOM.aboveLinks : BOTTOM.alone;
    for (const eye of domList) eye.classList.remove(EYE_ACTIVE);
    const fields = inPanel('.qLog__Active input') as HTMLInputElement[];
    fields.find((field) => !field.value && !field.closest('[hidden]'))?.focus();
  }

  function initLogin(): void {
    // The new panel appears a moment later. Until then the old one must not take clicks.
    document.getElementById('krv_login')?.remove();
    const sdk = new LoginPanel({ el: '#login-container', sdkConfig: sdkConfig(), isPc: true });
    window.loginSDK = sdk
      .on('init', () => {
        domList = inPanel('.krvLogin__icon-eye');
        for (const eye of domList) eye.addEventListener('click', () => eye.classList.toggle(EYE_ACTIVE));
      })
      .on('login', loginSuccess)
      .on('register', loginSuccess)
      .on('viewChange', viewChange)
      .on('message', (text) => ` ${text.includes(WRONG_PASSWORD) ? WRONG_PASSWORD : text}`);
    // Only the number is logged: the rest contains what the pupil has typed.
    for (const name of loggedEvents) {
      sdk.on(name, (...[result]) => console.warn(`loginSDK ${name}`, 'errNo' in result ? result.errNo : result.code));
    }
  }

  onMounted(initLogin);
  onBus('showLogin', () => {
    showLogin.value = true;
    initLogin();
  });
  onBus('reloginSuccess', (reply) => loginSuccess(reply as LoginResult | undefined));

  return { isShow, autoBottom, checked };
}
