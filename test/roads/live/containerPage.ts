// Course-ware that records its calls, and takes its colour from the resources of an interaction.
import { publish } from '@school/services/packages';

/**
 * `calls` lists [hook, parameters] and ['signals', list]. If a signal has `data.hold`, its hook is answered only when
 * `release()` is called. `data.colour` sets the page's colour, and so does the package that `data.tid` names.
 */
const page = `<!doctype html><title>Course-ware</title><body style="background: #0000ff"><script>
  const { invokeMethod, bvManager } = ZI2Dodeve;
  const calls = (window.calls = []);
  window.receiveSignal = (list) => calls.push(['signals', list]);
  window.signalRecover = () => invokeMethod.recoverFinished();

  const folderOf = ({ interactSourcePath }) => interactSourcePath.replaceAll('\\\\', '/').replace(/^\\/?/, '/');
  async function carryOut(hookName, params) {
    const { tid, colour, hold } = params?.signoData?.data ?? {};
    if (hookName === 'BOOTSTRAP') {
      const name = new URLSearchParams(location.search).get('__browserViewName__');
      await bvManager.updateBrowserView({ name, bounding: { x: 0, y: 0, width: 200, height: 200 } });
    }
    const paint = tid ? await (await fetch(folderOf(params) + '133/' + tid + '/colour.txt')).text() : colour;
    if (paint) document.body.style.background = paint;
    if (hold) await new Promise((release) => (window.release = release));
    invokeMethod.hookFinished({ hookName });
  }
  window.__CONTAINER_SDK__ = { triggerHook: (hook, params) => (calls.push([hook, params]), carryOut(hook, params)) };
  invokeMethod.hookFinished({ hookName: 'LOAD' });
</script>`;

export const course = { normal: 100, update: 101, reset: 102 };
export const quiz = { normal: 200, update: 201, reset: 202, start: 203, close: 204 };

/** `numbers` holds the signals that the course-ware consumes. The last digit of each is its consume type. */
export const container = (sourceType: number, numbers: Record<string, number>) =>
  publish(sourceType, {
    'index.html': page,
    'container-signal.json': JSON.stringify({
      signalNo: Object.values(numbers).map((signo) => ({ signo, type: signo % 10 })),
    }),
  });

/** The resources of an interaction in the "ggbContainer". */
export const colourPackage = (tid: number, colour: string) => publish(133, { 'colour.txt': colour }, tid);
