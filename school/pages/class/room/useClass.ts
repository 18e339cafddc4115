// One lesson in its three kinds. They differ only in who moves it on: the teacher, the signal file, or this page.
import { onScopeDispose, ref, shallowRef } from 'vue';
import { client } from '../client';
import { type Entry, type Signal, Signals, Told } from '../wire';
import { askSchool, download, startLecture } from './door';
import { Playback } from './playback';

/** How often the client hears where the teacher's stream stands. */
const MEDIA_CLOCK_MS = 500;

/** Nobody waits for the answer to a question that has not opened. */
function onQuestionOver(listener: (answer: unknown) => void): void {
  for (const event of [Told.answered, Told.failed]) client.invokeEmitOn.on(event, listener);
}

export function useClass() {
  const entry = shallowRef<Entry>();
  const playback = shallowRef<Playback>();
  const phase = ref<'entering' | 'running' | 'over' | 'failed'>('entering');
  const notice = ref('正在进入教室…');
  const speech = ref('');
  const hasGap = ref(false);
  const chat = ref<Signal['data'][]>([]);
  let mediaClock: ReturnType<typeof setInterval> | undefined;

  const shows: Record<number, (data: Signal['data']) => void> = {
    [Signals.chat]: (data) => chat.value.push(data),
    [Signals.speech]: ({ text = '' }) => (speech.value = text),
    [Signals.over]: () => (phase.value = 'over'),
  };

  function followTeacher({ serverTime }: Entry): void {
    const offset = serverTime - Date.now();
    mediaClock = setInterval(
      () => client.signalPlayer.signTimeSync(Date.now() + offset, Date.now(), offset),
      MEDIA_CLOCK_MS,
    );
    onQuestionOver((answer) => {
      // Without it the teacher goes on a little later.
      askSchool('/api/class/answer', answer as object).catch(() => {});
    });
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

  async function enter(): Promise<void> {
    const given = (entry.value = await askSchool<Entry>(`/api/class/enter${location.search}`));
    if (given.kind === 'live') followTeacher(given);
    await download(given, (percent) => (notice.value = `正在准备课件… ${percent}%`));
    await startLecture(given, () => {
      for (const [number, show] of Object.entries(shows))
        client.signalManager.signRegister(Number(number), (signal) => show((signal as Signal).data));
    });
    phase.value = 'running';
    if (given.kind === 'live') return;
    playback.value = await (given.kind === 'ai' ? playByItself(given) : playRecording(given));
    onQuestionOver(() => playback.value?.answered());
    playback.value.start();
  }

  client.invokeEmitOn.on(Told.failed, () => (hasGap.value = true));
  enter().catch((error: Error) => {
    phase.value = 'failed';
    notice.value = error.message;
  });
  onScopeDispose(() => {
    clearInterval(mediaClock);
    playback.value?.stop();
  });

  return { entry, playback, phase, notice, hasGap, speech, chat };
}
