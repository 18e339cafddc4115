// Offers a newer client, fetches its installer through the client's file manager and has the client open it.
import { computed, reactive } from 'vue';
import { getUrlParam } from '@kit/query';
import { useTimer } from '@kit/scope';
import { api } from '../base/api';
import { GLOBAL_VUE, useBus } from '../base/bus';
import { createNaClModule, readAnswer } from '../base/embeds';
import { KCefClient } from '../base/guard';
import { settings } from '../settings';

interface Offer {
  /** The installer's checksum. */
  md5?: string;
  taskId?: string;
  apkUrl?: string;
  /** What is new, with "-#" between the items. */
  tipContent?: string;
  /** With 0 the pupil may keep the present client. */
  forceUp?: unknown;
}

const noOffer: Offer = {};

/** If the client still runs after this time, it has refused the installer or could not start it. */
const LONGEST_END_MS = 30_000;

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** Returns undefined if the browser does not report the version of Windows. */
function windowsVersion(): 'xp' | 'win7' | undefined {
  const number = /\s([\d.]+)/.exec(navigator.appVersion)?.[1];
  if (number) return parseFloat(number) < 6 ? 'xp' : 'win7';
}

const checkFields = (winVersion: string) => ({
  cuid: localStorage.getItem('stuwin_cuid'),
  os: 'windows',
  vcname: localStorage.getItem('versionName'),
  token: settings.updateToken,
  appId: 'stuwin',
  vc: getUrlParam('versionCode') ?? 1,
  timeStamp: Date.now(),
  winVersion,
});

export function useClientUpdate() {
  const state = reactive({
    updateShow: false,
    offer: noOffer,
    isUpdateStart: false,
    isUpdateEnd: false,
    /** 1 if the installer could not be downloaded or did not run, and has to be downloaded again. */
    dowloadFlag: 0,
    /** The downloaded share of the installer, 0 to 1. */
    progress: 0,
  });
  const isDownloading = computed(() => state.isUpdateStart && !state.isUpdateEnd);
  const plugin = createNaClModule({ type: 'download', handler: hear });
  const refusal = useTimer();
  let installs: Promise<boolean> | undefined;
  let hearPlace = (_path: string): void => undefined;

  const post = (method: string, parameters: object): void =>
    plugin.postMessage?.(JSON.stringify({ callback: 'callback', method, parameters }));

  /** Pages that check for an update at their start wait for this event. */
  function tellEnd(): void {
    if (!localStorage.getItem('DEVICE_IS_CHECKED')) GLOBAL_VUE.emit('check-update-end');
  }

  async function check(installNow = false): Promise<void> {
    const winVersion = windowsVersion();
    if (!winVersion) return;
    const params = checkFields(winVersion);
    const answer = await api<Offer>({ method: 'post', url: 'updateUrl', params }).catch(() => undefined);
    if (answer?.data.errNo !== 0) return;
    const found = answer.data.data ?? {};
    const isOffer = isText(found.taskId) || isText(found.apkUrl);
    // An update that the client cannot install is not offered: the pupil could not get past a forced one.
    const offer = isOffer && (await canInstall()) ? found : noOffer;
    state.offer = offer;
    state.updateShow = offer !== noOffer;
    if (!state.updateShow) tellEnd();
    if (installNow && isText(offer.apkUrl) && !isDownloading.value) start();
  }

  /** Asks the client only once, before the first offer: while an update runs, each such answer starts a download. */
  const canInstall = (): Promise<boolean> =>
    (installs ??= new Promise((done) => {
      hearPlace = (path) => done(path !== '');
      KCefClient.invokeMethod('startUpdate');
    }));

  function start(): void {
    refusal.stop();
    Object.assign(state, { isUpdateStart: true, isUpdateEnd: false, dowloadFlag: 0, progress: 0 });
    KCefClient.invokeMethod('startUpdate');
  }

  /** The client opens an installer only from the path that it names here. */
  KCefClient.addEventListener('UpdateDir', (told) => {
    const { PATH: path } = told as { PATH: string };
    hearPlace(path);
    if (!isDownloading.value) return;
    const { taskId: id, apkUrl: url, md5 } = state.offer;
    const callbacks = { onFinishedCallback: 'updateEnd', onProgressCallback: 'updateProgress' };
    post('startDownload', { type: 0, id, url, path, md5, ...callbacks });
  });

  function hear({ data }: MessageEvent<string>): void {
    const answer = readAnswer(data);
    // If the pupil has closed the dialog, the stopped download does not count as failed.
    if (!answer || !isDownloading.value) return;
    const { current, total, result } = answer.parameters;
    if (answer.callback === 'updateProgress') state.progress = Math.min(Number(current) / Number(total), 1) || 0;
    if (answer.callback === 'updateEnd') end(result === 0);
  }

  function end(isWhole: boolean): void {
    state.isUpdateEnd = true;
    if (isWhole) {
      refusal.start(() => (state.dowloadFlag = 1), LONGEST_END_MS);
      return KCefClient.invokeMethod('endUpdate');
    }
    state.dowloadFlag = 1;
    const { taskId, md5 } = state.offer;
    const report = api({ method: 'post', url: 'updateReport', params: { taskId, md5, upStat: 1 } });
    report.catch(() => undefined);
  }

  function close(): void {
    refusal.stop();
    Object.assign(state, { updateShow: false, progress: 0, isUpdateStart: false, isUpdateEnd: false, dowloadFlag: 0 });
    post('stopDownload', { id: state.offer.taskId });
    tellEnd();
  }

  useBus('checkUpdate', (installNow) => void check(installNow));

  return {
    ...{ state, isDownloading, check, start, close },
    tips: computed(() => (state.offer.tipContent ? state.offer.tipContent.split('-#') : [])),
    // A failed update must not keep the pupil from class, even if it is forced.
    canClose: computed(() => state.dowloadFlag === 1 || state.offer.forceUp == 0),
    /** Tries again, or has the client open the installer again. */
    goOn: () => (state.dowloadFlag === 1 ? start() : KCefClient.invokeMethod('endUpdate')),
  };
}
