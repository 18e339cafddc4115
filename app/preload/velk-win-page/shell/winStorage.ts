// Records that the client keeps for the page, outside the page's own storage.
import { partition } from 'lodash-es';
import { conf, onHost } from './conf';

let pendingReads: { key: string; callback: (value: unknown) => void }[] = [];

const send = (request: object): void => conf.KCefClient.invokeMethod('FeStorageLocalData', JSON.stringify(request));

function parsed(text: unknown): unknown {
  try {
    return JSON.parse(text as string);
  } catch {
    return text;
  }
}

onHost('PC_ReadFileCB', (reply) => {
  const [answered, waiting] = partition(pendingReads, ({ key }) => Object.hasOwn(reply, key));
  pendingReads = waiting;
  for (const { key, callback } of answered) {
    try {
      callback(parsed(reply[key]));
    } catch (error) {
      // An error in one callback must not keep the next from its answer.
      console.error('GetWinStorage', key, error);
    }
  }
});

export const winStorage = {
  SetWinStorage(key: string, value: unknown): void {
    send({
      type: 'writefile',
      name: key,
      data: typeof value === 'string' ? value : JSON.stringify(value),
      callback: 'data',
    });
  },

  /** The callback is never called for a key that the client does not hold. */
  GetWinStorage(key: string, callback: (value: unknown) => void): void {
    pendingReads.push({ key, callback });
    send({ type: 'readfile', name: key, callback: key });
  },

  DeleteWinStorage(key: string): void {
    send({ type: 'deletefile', name: key, callback: 'data' });
  },
};
