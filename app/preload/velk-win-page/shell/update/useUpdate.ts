// Asks the school for a newer client, offers it, fetches its installer and has the client run it.
import { isCancel } from 'axios';
import { escape, noop } from 'lodash-es';
import { computed, onScopeDispose, ref } from 'vue';
import { getUrlParam } from '@kit/query';
import { $api } from '../api';
import { askHost, conf, onHost } from '../conf';
import { onBus } from '../eventBus';
import { pageStorage } from '../storage';
import { homeAppStore } from '../store';
import { $Dialog } from '../widgets/dialog';
import { $toast } from '../widgets/toast';

interface UpdateInfo {
  taskId?: string | number;
  url?: string;
  /** What is new, with "-#" between its lines. */
  content?: string;
  vcname?: string;
  forceUpdate?: string | number;
}

/** What the client reports about the computer. */
interface SystemRecord {
  SystemInfo?: unknown;
}

interface Report {
  type?: string;
  code?: number;
  current?: number;
  total?: number;
}

/** Clients from this version code on check for updates by themselves when they start. */
const CHECKS_ITSELF = 425;
/** Time to send the report of the update before the client ends. */
const BEFORE_THE_END_MS = 500;
/** If the client still runs after this time, the installer did not start, or the pupil has refused it. */
const LONGEST_END_MS = 30_000;

const asked = () => ({ appId: 'velkinora', os: homeAppStore.getters.isMac ? 4 : 3, triggerSource: 255 });

async function checkSystemIsXP(): Promise<boolean> {
  const { versionCode = '' } = await askHost('getOSVersion', 'RetOSVersion');
  const [major, minor = 0] = versionCode.split('.').map(Number);
  return versionCode !== '' && (major < 5 || (major === 5 && minor <= 2));
}

/** An update without a version passes, since only the school can know then whether it is newer. */
const isNewer = ({ vcname }: UpdateInfo): boolean =>
  !vcname || String(vcname).localeCompare(pageStorage.get('versionName') ?? '', 'en', { numeric: true }) > 0;

/** Names the computer's system as the update service does. Returns "" if nothing is known about the computer. */
async function getOsVersion(record?: SystemRecord): Promise<string> {
  const isXP = await checkSystemIsXP();
  if (!record?.SystemInfo) return '';
  const text = JSON.stringify(record.SystemInfo);
  if (isXP && /windows\s*xp/i.test(text)) return 'winxp';
  const version = ['7', '8', '10'].find((one) => new RegExp(`windows\\s*${one}`, 'i').test(text));
  return `win${version ?? '7'}`;
}

export function useUpdate() {
  let systemInfo: SystemRecord | undefined;
  /** From the last answer that contained an update. */
  const updateInfo = ref<UpdateInfo>({ forceUpdate: 0 });
  const updateShow = ref(false);
  const isUpdateStart = ref(false);
  const updateFail = ref(false);
  const progressCount = ref(0);
  const manager = new conf.KCefClient.LectureDownloadManager();
  /** Identifies the present download. The client also finishes those that the pupil has left, and reports on them. */
  let current: object | undefined;
  let end: number | undefined;

  const latestDialog = new $Dialog({ type: 1, mainContent: '检测更新', subContent: '您已是最新版本' });
  const updateDialog = new $Dialog({
    type: 1,
    mainContent: '检测更新',
    subContent: '点击更新',
    onBtn: [{ text: '立即更新', fn: accept }],
  });

  function accept(): void {
    updateShow.value = true;
    if (updateInfo.value.url) void updateClient();
    updateDialog.hide();
  }

  function showInDialog(dialog: $Dialog, news: string): void {
    dialog.show();
    dialog.changeContent({ subContent: escape(`当前版本 ${pageStorage.get('versionName') ?? ''}，${news}`) });
  }

  async function ask(): Promise<void> {
    const fields = { ...asked(), vc: getUrlParam('versionCode') || 1, timeStamp: Date.now() };
    const osVersion = await getOsVersion(systemInfo);
    const { match, updateInfo: found } = await $api.checkAppUpdate<{ match?: unknown; updateInfo?: UpdateInfo }>(
      { ...fields, osVersion },
      { cancelConfig: { includeParams: false } },
    );
    // An update that the client cannot install is ignored: if it were forced, the pupil could not go on.
    if (match && found && isNewer(found) && (await askHost('startUpdate', 'UpdateDir')).PATH) updateInfo.value = found;
  }

  async function checkUpdateInfo(isAutomatic: boolean, isInteractive: boolean): Promise<void> {
    try {
      await ask();
    } catch (error) {
      // Without an answer the pupil keeps the present client. A check that a further press has cancelled is not a
      // failure.
      if (isInteractive && !isAutomatic && !isCancel(error)) $toast({ msg: '检查更新失败，请稍后再试' });
      return;
    }
    const { taskId, url, vcname = '' } = updateInfo.value;
    if (isAutomatic) {
      if (!url) return;
      if (!isInteractive) return updateClient();
      updateShow.value = true;
      isUpdateStart.value = false;
    } else if (taskId || url) showInDialog(updateDialog, `最新版本${vcname}，点击更新`);
    else if (isInteractive) showInDialog(latestDialog, '您已是最新版本');
  }

  async function updateClient(): Promise<void> {
    const own = (current = {});
    clearTimeout(end);
    isUpdateStart.value = true;
    updateFail.value = false;
    progressCount.value = 0;
    const { taskId, url } = updateInfo.value;
    const { PATH } = await askHost('startUpdate', 'UpdateDir');
    if (own !== current) return;
    try {
      const task = { type: 0, id: taskId, url, path: PATH };
      await manager.startDownload(task, (report) => own === current && downloadCb(report as Report));
    } catch (error) {
      console.error('the update cannot be fetched', error);
      updateFail.value = true;
    }
  }

  function downloadCb(report: Report | undefined): void {
    if (!report || updateFail.value) return;
    const { type, code, current: loaded = 0, total = 0 } = report;
    if (type === 'progress') {
      progressCount.value = Math.floor((100 * Math.min(loaded, total)) / (Math.max(loaded, total) || 1));
    } else if (type !== 'done') console.warn('update', report);
    else if (code === 200) install();
    else updateFail.value = true;
  }

  function install(): void {
    if (homeAppStore.getters.isLogin) $api.updateReport({ ...asked(), id: updateInfo.value.taskId }).catch(noop);
    end = window.setTimeout(() => {
      conf.KCefClient.invokeMethod('endUpdate');
      end = window.setTimeout(() => (updateFail.value = true), LONGEST_END_MS);
    }, BEFORE_THE_END_MS);
  }

  function close(): void {
    current = undefined;
    clearTimeout(end);
    updateShow.value = isUpdateStart.value = updateFail.value = false;
    progressCount.value = 0;
    void manager.stopDownload(String(updateInfo.value.taskId), noop);
  }

  onBus('checkUpdate', checkUpdateInfo);
  if (Number(getUrlParam('versionCode') || 0) < CHECKS_ITSELF) {
    onHost('SystemInfo', (record) => {
      systemInfo ??= record;
      void checkUpdateInfo(true, true);
    });
  }
  onScopeDispose(() => clearTimeout(end));

  return {
    ...{ updateShow, isUpdateStart, updateFail, progressCount, updateClient, close },
    tipContent: computed(() => (updateInfo.value.content ? updateInfo.value.content.split('-#') : [])),
    // A failed update can always be closed, even if it is forced, so that it keeps nobody from class.
    canClose: computed(() => updateFail.value || ['0', ''].includes(String(updateInfo.value.forceUpdate))),
    openInBrowser: () => conf.KCefClient.invokeMethod('Explorer', updateInfo.value.url),
  };
}
