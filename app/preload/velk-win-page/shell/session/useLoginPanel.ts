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

/** Hides the password view's line of links, and puts the link to the login by code beside the check box. */
function arrangePasswordView(): void {
  const [title] = inPanel('.qLog__Active > .krvLogin__title');
  const [links] = inPanel('.qLog__Active > .krvLogin__links');
  if (!title || !links) return console.warn('登陆弹窗样式兼容失败');
  title.style.bottom = '-58px';
  links.hidden = true;
}

export function useLoginPanel() {
  /** Whether the line with the check box is shown, and its distance from the bottom edge. */
  const isShow = ref(true);
  const autoBottom = ref(68);
  /** Without this tick, the client signs the pupil out at its next start. */
  const checked = ref(pageStorage.get('auto_login') !== 'false');
  watch(checked, (isChecked) => pageStorage.set('auto_login', String(isChecked)), { flush: 'sync' });
  let domList: HTMLElement[] = [];

  function viewChange({ to }: { to: string }): void {
    isShow.value = to !== 'Reset' && to !== 'Register';
    if (to === 'mLogin') autoBottom.value = 68;
    if (to === 'Login') {
      autoBottom.value = 26;
      arrangePasswordView();
    }
    for (const eye of domList) eye.classList.remove(EYE_ACTIVE);
    const fields = inPanel('.qLog__Active input') as HTMLInputElement[];
    fields.find((field) => !field.value && !field.closest('[hidden]'))?.focus();
  }

  function initLogin(): void {
    // The new panel appears a moment later. Until then the old one must not take clicks.
    document.getElementById('krv_login')?.remove();
    const viewList = ['mLogin', 'Login', 'Logout', 'Reset', 'Register'];
    const sdk = new LoginPanel({ el: '#login-container', sdkConfig: sdkConfig(), isPc: true, viewList });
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
