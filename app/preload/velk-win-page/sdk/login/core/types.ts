export type Fields = Record<string, unknown>;

/** Any other key is sent with every request. */
export interface SdkConfig extends Fields {
  appId?: string;
  os?: string;
  /** The passport's origin, for every instance of the page. */
  baseUrl?: string;
  /** Where the page goes after a login. */
  redirect?: string;
  /** Where the pupil has come from. */
  fr?: string;
  channel?: string;
}

export interface PassportAnswer {
  errNo: number;
  errstr?: string;
  data?: {
    antispam?: { spamType?: number };
    picUrl?: string;
    vcodeId?: string;
    isLogin?: boolean;
    ticket?: string;
    /** The value of the login cookie. */
    ravozo?: string;
    list?: unknown[];
    url?: string;
  } | null;
}

export interface LoginResult extends PassportAnswer {
  /** "success" means only that the passport has answered; `errNo` tells whether it has accepted. */
  type: string;
}

export type OperationEvent =
  'checkAccount' | 'updateMessage' | 'uploadCode' | 'login' | 'logout' | 'register' | 'resetPassword' | 'checkLogin';

export type LoginEvents = Record<OperationEvent | 'currentLogin', [result: LoginResult, args: Fields]> & {
  init: [];
  error: [error: { type: string; code: unknown }];
  viewChange: [change: { to: string; from: string }];
  log: [step: string];
  /** This event is never fired. The panel passes each text through its listeners and shows what they return. */
  message: [text: string, view: string];
};
