import { IpcMainHandleChannel } from '@/enum/ipc';
import { clockKey } from '../clockKey';
import { write } from '../pageConsole';
import type { KCefClientEmitOn } from './emitOnFront';

/** Reports on a lesson, or on a request for notes. */
interface Report {
  id?: string | number;
  _nid?: string;
  [more: string]: unknown;
}

interface Answer {
  event: string;
  data: { subEvent: string; data: Report };
}

type Callback = (report: Report) => unknown;

const CHANNEL = IpcMainHandleChannel.IpcLectureDownloadChannel;

/** Downloads lessons for offline use. A callback gets every report of its lesson as long as the page exists. */
export function lectureDownloadManagerOf(bus: KCefClientEmitOn) {
  return class LectureDownloadManager {
    private readonly callbacks = new Map<string, Callback>();

    constructor() {
      bus.on(CHANNEL, (answer) => void this.take(answer as Answer));
    }

    async startDownload(task: Report, callback: Callback): Promise<void> {
      if (!task.id) throw new Error('not found id');
      write('startDownload', task);
      this.callbacks.set(`download_${task.id}`, callback);
      this.ask('startDownload', { ...task });
    }

    async stopDownload(id: string, callback: Callback): Promise<void> {
      write('stopDownload', id);
      if (typeof id !== 'string') throw new Error('Stopping download ID not found');
      this.callbacks.set(`stop_${id}`, callback);
      this.ask('stopDownload', { id });
    }

    async downloadNotes(request: Report, callback: Callback): Promise<void> {
      const key = clockKey();
      this.callbacks.set(`normal_${key}`, callback);
      this.ask('downloadNotes', { _nid: String(key), ...request });
    }

    private ask(event: string, data: Report): void {
      bus.emit(CHANNEL, { event, data }, { targetType: 'mainProcess' });
    }

    private async take({ event, data: { subEvent, data } }: Answer): Promise<void> {
      if (event !== 'return_call') return;
      const { _nid, ...report } = data;
      const id = report.id || _nid;
      const keys = subEvent === 'stopCallback' ? [`stop_${id}`] : [`download_${id}`, `normal_${id}`];
      const key = keys.find((one) => this.callbacks.has(one));
      try {
        if (key) await this.callbacks.get(key)!(report);
      } catch (error) {
        console.error('download response error', error);
      }
    }
  };
}
