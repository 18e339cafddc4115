import { host } from '@/shell';
import { HttpLog, redact } from '@/logger';
import { TooLarge } from '../transport/collect';
import { decodedBody } from '../transport/decode';
import { exchange } from '../transport/exchange';

export interface NetOptions {
  method?: string;
  headers?: Readonly<Record<string, string>>;
}

/** These services are not ours. Without a limit, a body without an end would fill the memory. */
const MOST_CHARACTERS = 1024 ** 2;

/** Sends requests that have no body, and whose answer is text. */
export class NetRequest {
  /** @offered */
  _isOnline(): boolean {
    return host.network.isOnline();
  }

  /** If the answer breaks off, rejects with the text that has come. If no answer comes, rejects with the error. */
  async _request(url: string, { method = 'GET', headers = {} }: NetOptions = {}): Promise<string> {
    const params = JSON.stringify(redact({ url, method, headers }));
    const response = await exchange({ url: new URL(url), method, headers });
    let text = '';
    try {
      const body = await decodedBody(response, method);
      for await (const chunk of body.setEncoding('utf8')) {
        text += chunk;
        if (text.length > MOST_CHARACTERS) throw new TooLarge(`more than ${MOST_CHARACTERS} characters`);
      }
    } catch (error) {
      HttpLog.info('net request error url:', url, `params:${params}, error detail: `, error);
      // eslint-disable-next-line @typescript-eslint/only-throw-error -- callers want what has arrived
      throw text;
    }
    // The answer is not logged: services that return the machine's address also name its town.
    const detail = `end detail: ${text.length} characters, status: ${response.statusCode}`;
    HttpLog.info(`net request end url:${url}, params:${params}, ${detail}`);
    return text.replace(/^\ufeff/, '');
  }
}

export const netRequest = new NetRequest();
