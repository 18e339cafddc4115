import type { MediaFacts } from '../../sharedIPC/privateChannels';
import { write } from '../pageConsole';
import { type MediaRequests, memoryText } from './mainProcess';

export interface Servers {
  main?: string;
  message?: string;
}

/** The main process watches the processes that are listed under this key of its memory. */
const PLAYER_PIDS = 'PLAYER_PIDS';

/** Returns 0 in a page without the lesson's data. */
function graySwitch(name: string): unknown {
  const lesson = window.ZI2Dodeve?.CommonData;
  return lesson ? lesson.getGrayConfig()?.[name] : 0;
}

/** The common part of the set-ups of both players and the live client. */
export const streamSetup = (facts: MediaFacts, requests: MediaRequests) => ({
  versions: { app_version: facts.appVersionCode, os_version: facts.osVersion },
  source: facts.isMac ? 'mac' : 'win',

  /** Uses `otherwise` if no cloud rule names the server. */
  async servers(otherwise?: string): Promise<Servers> {
    if (facts.streamDomain) return { main: facts.streamDomain, message: facts.streamDomain };
    const domainOf = async (url: string): Promise<string | undefined> =>
      ((await requests.executeMethod('getMatchHost', { url })) as { domain?: string }).domain || otherwise;
    try {
      const message = await domainOf('/streammediamsgstore');
      return { main: await domainOf('/streammedias3'), message };
    } catch (error) {
      write('find api server error: ', (error as Error).message);
      return { main: '', message: '' };
    }
  },

  async registerProcess(processId: Promise<number>): Promise<void> {
    try {
      const id = String(await processId);
      write('当前流媒体进程PID', id);
      const known = (await memoryText(requests, PLAYER_PIDS)).split(',');
      await requests.setMemoryData(PLAYER_PIDS, [...new Set([...known, id])].filter(Boolean).join(','));
    } catch {
      // The player also works if nobody watches its process.
    }
  },

  usesRtcAudio: (): unknown => graySwitch('useWebrtcAudio'),

  cacheSwitch(): unknown {
    const cache = facts.disableNewPlayerCache ? 0 : graySwitch('WinStuKrtc2NewPlayerEnableCache');
    // The school expects this spelling.
    void requests.markPoint('electronAPM', { poin: 'video_cache', data: { point: 'video_cache', cache } });
    return cache;
  },
});
