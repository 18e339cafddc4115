// The panel's markup. It holds only texts of this file; texts from outside are set as plain text later.
import { plat } from '../core/utils';
import { settings } from '../settings';
import { style } from './style';
import type { Command, Field, PanelOptions } from './types';

export const GET_CODE = '获取验证码';

const { schoolName } = settings;

const drawings = {
  close: '<path d="m7 7 10 10M17 7 7 17"/>',
  user: '<circle cx="12" cy="8" r="4"/><path d="M4 21c1-8 15-8 16 0"/>',
  lock: '<rect x="4" y="10" width="16" height="11" rx="3"/><path d="M8 10V7a4 4 0 0 1 8 0v3"/>',
  eye: '<path d="M2 12c5-9 15-9 20 0-5 9-15 9-20 0z"/><circle cx="12" cy="12" r="3"/>',
  refresh: '<path d="M20 12a8 8 0 1 1-3-6l3 3m0-5v5h-5"/>',
  success: '<circle cx="12" cy="12" r="10"/><path d="m7 12 4 4 6-7"/>',
};

const mark = (name: string): string => `data-sdkDom="${name}"`;

const icon = (name: keyof typeof drawings, attributes = ''): string =>
  `<i class="krvLogin__icon krvLogin__icon-${name}" ${attributes}><svg viewBox="0 0 24 24">${drawings[name]}</svg></i>`;

/** Makes an element that is no button behave like one. */
const control = (name: string, label: string): string =>
  `${mark(name)} role="button" tabindex="0" aria-label="${label}"`;

const clear = (name: string): string => icon('close', control(name, '清除'));

const input = (field: Field, type: string, length: number, placeholder: string): string =>
  `<input ${mark(field)} type="${type}" maxlength="${length}" autocomplete="off" placeholder="${placeholder}">`;

const title = (text: string, link = ''): string => `<div class="krvLogin__title"><h2>${text}</h2>${link}</div>`;

const submit = (command: Command, text: string): string =>
  `<button type="button" class="krvLogin__submit" ${mark('button')} data-command="${command}" disabled>${text}</button>`;

const button = (attributes: string, text: string): string =>
  `<button type="button" class="krvLogin__link" ${attributes}>${text}</button>`;

const links = (content: string): string => `<div class="krvLogin__links">${content}</div>`;

const anchor = `<span ${mark('captchaDom')} hidden></span>`;

const voiceLine = `<p class="krvLogin__voice" ${mark('videoWrap')}>收不到短信？${button(mark('videoCode'), '接听语音验证码')}</p>`;

const rememberBox = `<label class="krvLogin__remember"><input type="checkbox" ${mark('remember')}>记住密码</label>`;

interface ViewRecord {
  /** Pages give all these views the same look. */
  signsIn?: true;
  onlyOnDesktop?: true;
  rows: () => string[];
}

export class LoginRowBuilder {
  readonly isPc: boolean;
  /** The names of the views, the default view first. */
  readonly viewList: string[];
  private readonly views: Record<string, ViewRecord> = {
    mLogin: {
      signsIn: true,
      rows: () => [
        title(this.isPc ? `登录${schoolName}账号` : `登录/注册${schoolName}`, this.link('Login', '密码登录')),
        this.phoneRow(),
        this.codeRows(),
        submit('mLogin', this.isPc ? '登录' : '登录/注册'),
        voiceLine,
        this.otherWays(),
      ],
    },
    Logout: {
      rows: () => [
        title(`登录${schoolName}账号`),
        `<div class="krvLogin__done">${icon('success')}登录成功</div>`,
        links(button('data-command="logout"', '退出登录')),
      ],
    },
    Login: {
      signsIn: true,
      rows: () => [
        title(`登录${schoolName}账号`, this.link('mLogin', this.isPc ? '短信登录' : '短信登录注册')),
        this.phoneRow(),
        this.passwordRow('password', '请输入密码'),
        'remember' in this.options ? rememberBox : '',
        anchor,
        submit('login', '登录'),
        this.otherWays(),
      ],
    },
    Reset: {
      onlyOnDesktop: true,
      rows: () => this.newPasswordView('重置密码', '新密码', submit('reset', '重置密码')),
    },
    Register: {
      onlyOnDesktop: true,
      rows: () => this.newPasswordView(`注册${schoolName}账号`, '密码', submit('register', '注册')),
    },
  };

  constructor(private readonly options: PanelOptions) {
    this.isPc = options.isPc ?? plat === 'pc';
    const { isPc, views } = this;
    const offered = Object.keys(views).filter((name) => isPc || plat === 'pc' || !views[name].onlyOnDesktop);
    this.viewList = options.viewList ?? offered;
  }

  insertStyle(): void {
    if (document.getElementById('lgoin-style')) return;
    document.head.prepend(Object.assign(document.createElement('style'), { id: 'lgoin-style', textContent: style }));
  }

  markup(): string {
    const views = this.viewList
      .filter((name) => name in this.views)
      .map((name) => {
        const { signsIn, rows } = this.views[name];
        const kind = signsIn ? ' krvLogin__signIn' : '';
        return `<div class="krvLogin__view${kind}" data-SDKpage="${name}">${rows().join('')}</div>`;
      });
    const tips = ['warning', 'success'].map((name) => `<div class="krvLogin__tip" role="alert" ${mark(name)}></div>`);
    return `<div id="krv_login">${[...views, ...tips].join('')}</div>`;
  }

  private newPasswordView(heading: string, password: string, submitButton: string): string[] {
    return [
      title(heading),
      this.phoneRow(),
      this.codeRows(),
      this.passwordRow('password', `${password}（8-14位字母、数字或符号组合）`),
      this.passwordRow('repeat', `重复输入${password}`),
      submitButton,
      voiceLine,
      links(this.link('mLogin', '返回登录')),
    ];
  }

  private otherWays(): string {
    return links(this.link('Reset', '忘记密码') + this.link('Register', '注册账号'));
  }

  private link(view: string, text: string): string {
    return this.viewList.includes(view) ? button(`data-SDKturn="${view}"`, text) : '';
  }

  private row(content: string[], attributes = ''): string {
    const tag = this.options.autoFocus === false ? 'div' : 'label';
    return `<${tag} class="krvLogin__row" ${attributes}>${content.join('')}</${tag}>`;
  }

  private phoneRow(): string {
    return this.row([input('phone', 'tel', 11, '请输入手机号'), clear('clearPhone'), icon('user')]);
  }

  private passwordRow(field: Field, placeholder: string): string {
    const eye = icon('eye', control('showPassword', '显示密码'));
    return (
      this.row([input(field, 'password', 14, placeholder), clear('clearPassword'), eye, icon('lock')]) +
      this.row([input('idcard', 'text', 6, '请输入身份证后六位')], 'id="idcard__row" hidden')
    );
  }

  private codeRows(): string {
    const picture = `<span class="krvLogin__picture" ${control('codeRefresh', '换一张')}><img ${mark('randomImg')} alt="图形验证码">${icon('refresh')}</span>`;
    // A disabled button gets no click events, so the box around it listens.
    const getCode = `<span class="krvLogin__code"><button type="button" ${mark('msgCode')} disabled>${GET_CODE}</button></span>`;
    return [
      this.row(
        [input('checkInput', 'text', 4, '请输入图形验证码'), clear('clearCode'), picture],
        `${mark('check')} hidden`,
      ),
      `<div ${mark('captcha')}></div>`,
      this.row([input('randToken', 'tel', 4, '请输入短信验证码'), clear('clearMessage'), getCode, anchor]),
    ].join('');
  }
}
