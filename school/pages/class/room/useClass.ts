// Runs a lesson of any of the three kinds. They differ only in what drives the lesson: the teacher, the signal file, or
// this page.
import { onScopeDispose, ref, shallowRef } from 'vue';
import { classBeforeDestroy } from '@kit/classroom/teardown';
import { client } from '../client';
import { type Entry, type Signal, Signals, Told } from '../wire';
import { askSchool, download, reachesSchool, Refusal, startLecture } from './door';
import { hostOverlays } from './overlays';
import { Playback } from './playback';

/** How often the client gets the position of the teacher's stream. */
const MEDIA_CLOCK_MS = 500;
const LINE_CHECK_MS = 8000;
/** The time before the next attempt to enter. It doubles each time, so that a long outage does not end in a rush. */
const AGAIN_MS = { first: 3000, last: 60_000 };

export function useClass() {
  const entry = shallowRef<Entry>();
  const playback = shallowRef<Playback>();
  const phase = ref<'entering' | 'running' | 'over' | 'failed'>('entering');
  const notice = ref('正在进入教室…');
  const speech = ref('');
  const hasGap = ref(false);
  const isCutOff = ref(false);
  const chat = ref<Signal['data'][]>([]);
  let mediaClock: ReturnType<typeof setInterval> | undefined;
  let lineCheck: ReturnType<typeof setInterval> | undefined;
  let again: ReturnType<typeof setTimeout> | undefined;
  const left = new AbortController();

  /** Called when the pupil has finished what the lesson waits for. */
  function goOn(): void {
    playback.value?.answered();
    // If this request fails, the teacher goes on a little later.
    if (entry.value?.kind === 'live') askSchool('/api/class/answer', new FormData()).catch(() => {});
  }

  const shows: Record<number, (data: Signal['data']) => void> = {
    ...hostOverlays(entry, goOn),
    [Signals.chat]: (data) => chat.value.push(data),
    [Signals.speech]: ({ text = '' }) => (speech.value = text),
    [Signals.over]: () => (phase.value = 'over'),
  };

  function followTeacher({ serverTime }: Entry): void {
    const [date, start] = [Date.now(), performance.now()];
    mediaClock = setInterval(() => {
      const now = Date.now();
      // Somebody may set the first clock back, and the second one stands still while the machine sleeps.
      const position = serverTime + Math.max(now - date, performance.now() - start);
      client.signalPlayer.signTimeSync(position, now, position - now);
    }, MEDIA_CLOCK_MS);
  }

  /** On a dead line, a class looks like one whose teacher is silent. So the pupil has to be told. */
  function watchLine(): void {
    lineCheck = setInterval(() => {
      void reachesSchool(LINE_CHECK_MS).then((isReached) => (isCutOff.value = !isReached));
    }, LINE_CHECK_MS);
  }

  async function playRecording({ pace }: Entry): Promise<Playback> {
    const player = client.signalPlayer;
    const lines = (await player.getAllSignals()) as { data: Signal }[];
    const script = lines.map(({ data }) => data);
    return new Playback(script, pace, ({ data }) => player.update(data.at + 1));
  }

  async function playByItself({ pace }: Entry): Promise<Playback> {
    const player = client.aiSignalPlayer;
    return new Playback((await player.getAllSignals()) as Signal[], pace, async ({ sig_no, data }) => {
      if (sig_no in shows) return shows[sig_no](data);
      const action = sig_no === Signals.questionClosed ? 'close' : 'send';
      await player.playAction({ action, data: { interactId: data.interactId } });
    });
  }

  async function prepare(): Promise<Entry> {
    const given = await askSchool<Entry>(`/api/class/enter${location.search}`);
    left.signal.throwIfAborted();
    entry.value = given;
    if (given.kind === 'live' && !mediaClock) {
      followTeacher(given);
      watchLine();
    }
    await download(given, (percent) => (notice.value = `正在准备课件… ${percent}%`));
    left.signal.throwIfAborted();
    return given;
  }

  /** An outage passes, and the class goes on meanwhile. So the pupil need not leave and come back. */
  async function prepareAtLast(): Promise<Entry> {
    for (let pause = AGAIN_MS.first; ; pause = Math.min(pause * 2, AGAIN_MS.last)) {
      try {
        return await prepare();
      } catch (error) {
        if (error instanceof Refusal || left.signal.aborted) throw error;
        notice.value = `${(error as Error).message} 稍后会自动重试。`;
        await new Promise((done) => (again = setTimeout(done, pause)));
      }
    }
  }

  async function enter(): Promise<void> {
    const given = await prepareAtLast();
    await startLecture(given, () => {
      for (const [number, show] of Object.entries(shows))
        client.signalManager.signRegister(Number(number), (signal) => show((signal as Signal).data));
    });
    phase.value = 'running';
    if (given.kind === 'live') return;
    const lesson = await (given.kind === 'ai' ? playByItself(given) : playRecording(given));
    left.signal.throwIfAborted();
    playback.value = lesson;
    lesson.start();
  }

  function stop(): void {
    left.abort();
    clearTimeout(again);
    clearInterval(mediaClock);
    clearInterval(lineCheck);
    playback.value?.stop();
  }

  client.invokeEmitOn.on(Told.failed, () => {
    hasGap.value = true;
    // The lesson must not wait for the answer to a question that has not opened.
    goOn();
  });
  enter().catch((error: Error) => {
    if (left.signal.aborted) return;
    phase.value = 'failed';
    notice.value = error.message;
  });
  classBeforeDestroy.add({ name: 'stop the lesson', fn: stop });
  onScopeDispose(stop);

  return { entry, playback, phase, notice, hasGap, isCutOff, speech, chat };
}
