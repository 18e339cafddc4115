// The lesson's packages: two containers, what they show, and the signal file of a lesson without a teacher.
import { resolve } from 'node:path';
import { type ClassKind, type Entry, Signals } from '../pages/class/wire';
import { filesOf, type PackageFiles, publish } from '../services/packages';
import { liveOnly, question, script, slides, tids } from './lesson';

export const CLASS_PAGES = 'dist/school/pages/class';

const Source = { slides: 2, signalFile: 10, slidePlayer: 81, aiSlidePlayer: 85, questionPlayer: 110, questions: 130 };
const Consume = { update: 1, reset: 2, bootstrap: 3, close: 4 };

/** Makes a package whose entry is one of the built pages, with the signals that this page handles. */
function container(built: PackageFiles, page: string, signals: [signo: number, type: number][]): PackageFiles {
  return {
    ...Object.fromEntries(Object.entries(built).filter(([name]) => !name.endsWith('.html'))),
    'index.html': built[page],
    'container-signal.json': JSON.stringify({ signalNo: signals.map(([signo, type]) => ({ signo, type })) }),
  };
}

/** Recordings use version 2, which is replayed by time. AI lessons use version 3, which is read by interaction. */
function signalFile(version: 2 | 3): PackageFiles {
  const lines = script
    .filter(({ sig_no }) => !liveOnly.includes(sig_no))
    .map((signal) => ({
      time_produce: signal.data.at,
      ...(version === 3 && { signal_type: 0 }),
      signal_data: signal,
    }));
  return { 'merge_signal.txt': [{ version }, ...lines].map((line) => JSON.stringify(line)).join('\n') };
}

export async function coursewareOf(kind: ClassKind): Promise<Entry['courseware']> {
  const built = await filesOf(resolve(CLASS_PAGES));
  const slidePlayer = container(built, 'slides.html', [
    [Signals.slide, Consume.update],
    [Signals.slidesReset, Consume.reset],
  ]);
  const questionPlayer = container(built, 'question.html', [
    [Signals.question, Consume.bootstrap],
    [Signals.questionClosed, Consume.close],
  ]);
  return {
    softwarePackageList: await Promise.all([
      publish(kind === 'ai' ? Source.aiSlidePlayer : Source.slidePlayer, slidePlayer),
      publish(Source.questionPlayer, questionPlayer),
      ...(kind === 'live' ? [] : [publish(Source.signalFile, signalFile(kind === 'ai' ? 3 : 2))]),
    ]),
    resourcePackageList: await Promise.all([
      publish(Source.slides, { 'slides.json': JSON.stringify(slides) }, tids.slides),
      publish(Source.questions, { 'question.json': JSON.stringify(question) }, tids.question),
    ]),
    // The slides are downloaded first, and the question while the lesson runs.
    downloadVolume: 50,
  };
}
