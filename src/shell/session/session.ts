import type { Pipe } from '../browser/pipe';
import { Emitter } from '../events';
import type { Messages } from '../messages';
import type { Exits } from '../pages/exits';
import type { Targets } from '../targets';
import type {
  HostPage,
  HostSession,
  PageRequest,
  RequestDecision,
  SchemeHandler,
  SessionEvents,
  Unsubscribe,
} from '../types';
import type { Cookies } from './cookies';
import { LocalFiles } from './localFiles';
import { Moves } from './moves';
import { Notices } from './notices';
import { Requests } from './requests';

export class Session extends Emitter<SessionEvents> implements HostSession {
  readonly files = new LocalFiles();
  readonly requests: Requests;
  private readonly notices: Notices;

  constructor(
    private readonly pipe: Pipe,
    targets: Targets,
    messages: Messages,
    readonly cookies: Cookies,
    private readonly livingSession: () => string | null,
    exits: Exits,
    certificateRefused: (page: HostPage | null, url: string, error: string) => void,
  ) {
    super();
    this.notices = new Notices(pipe, this, (session, ...details) =>
      certificateRefused(targets.pageOfSession(session) ?? null, ...details),
    );
    const moves = new Moves(pipe, targets, cookies, this);
    this.requests = new Requests(pipe, targets, messages, this.files, this.notices, moves, exits);
  }

  override on<Name extends keyof SessionEvents>(
    name: Name,
    listener: (...args: SessionEvents[Name]) => void,
  ): Unsubscribe {
    this.notices.begin();
    return super.on(name, listener);
  }

  onRequest = (hook: (request: PageRequest) => Promise<RequestDecision> | RequestDecision): void =>
    this.requests.onRequest(hook);
  handleScheme = (scheme: string, handler: SchemeHandler): void => this.requests.handleScheme(scheme, handler);
  serveFolder = (folder: string, name?: string): void => this.files.serve(folder, name);
  serveData = (folders: () => readonly string[]): void => void (this.files.dataFolders = folders);
  servePlaylist = (path: string, text: string): void => void this.files.playlists.set(path, text);
  fileUrl = (path: string, search?: string): string => this.files.url(path, search);
  filePath = (url: string): string | null => this.files.path(url);
  isLocal = (url: string): boolean => this.files.isLocal(url);

  async clearCache(): Promise<void> {
    const session = this.livingSession();
    if (session) await this.pipe.send('Network.clearBrowserCache', undefined, session);
  }
}
