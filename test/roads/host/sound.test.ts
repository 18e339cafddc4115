import { expect, test, vi } from 'vitest';
import { openHost } from '@test/support/host';

vi.setConfig({ testTimeout: 60_000 });

/** A second of a quiet tone, as a WAV file. */
function tone(): Buffer {
  const rate = 8000;
  const head = Buffer.alloc(44);
  head.write('RIFF    WAVEfmt ');
  head.writeUInt32LE(36 + rate, 4);
  // One channel of eight bits.
  [16, 0x10001, rate, rate, 0x80001].forEach((value, index) => head.writeUInt32LE(value, 16 + 4 * index));
  head.write('data', 36);
  head.writeUInt32LE(rate, 40);
  return Buffer.concat([head, Buffer.from(Array.from({ length: rate }, (_, at) => 128 + 20 * Math.sin(at / 3)))]);
}

/** Plays in every way before anybody can have clicked. Tells the window's page what has begun, and what was refused. */
const player = `<!doctype html><body style="margin:0"><script>
  const tell = (way) => top.postMessage({ host: location.hostname, way }, '*');
  const refused = (way, { name, message }) => tell('no ' + way + (name === 'NotAllowedError' ? '' : ': ' + message));
  const play = (way) => new Audio('/tone').play().then(() => tell(way), (error) => refused(way, error));
  play('script');
  new AudioContext().onstatechange = () => tell('context');
  onload = () => play('later');
  onclick = () => play('click');
</script>
<video autoplay loop muted src="/tone" onplaying="tell('muted')"></video>
<audio autoplay loop src="/tone" onplaying="tell('element')"></audio>`;

const frames = (...addresses: string[]): string => addresses.map((src) => `<iframe src="${src}"></iframe>`).join('');

const schools = `<script>
  const isClicked = navigator.userActivation.isActive;
  const heard = {};
  addEventListener('message', ({ data: { host, way } }) => (heard[host] ??= new Set()).add(way));
  const ways = () => Object.fromEntries(Object.entries(heard).map(([host, all]) => [host, [...all].sort()]));
</script>${player}${frames('https://stranger.test/', 'https://play.test/', 'http://127.0.0.1:4000/')}`;

const bodies: Record<string, string> = {
  'school.test': schools,
  // What the client does for the school's page must not serve the stranger around it.
  'stranger.test': player + frames('https://inner.test/'),
  'inner.test': '',
};

test('the school’s pages and their frames play at once, and a stranger’s frame after a click', async () => {
  const host = await openHost();
  host.session.onRequest(({ url }) => {
    const { hostname, pathname } = new URL(url);
    if (pathname === '/tone')
      return { respond: { status: 200, headers: { 'content-type': 'audio/wav' }, body: tone() } };
    return {
      respond: { status: 200, headers: { 'content-type': 'text/html' }, body: bodies[hostname] ?? player },
    };
  });
  const hosts = ['school.test', 'play.test', 'inner.test'];
  const window = host.windows.create({ width: 1000, height: 600, page: { hosts } });
  const { page } = window;
  const all = ['context', 'element', 'later', 'muted', 'script'];
  const quiet = ['muted', 'no later', 'no script'];
  const atOnce = { 'school.test': all, 'play.test': all, '127.0.0.1': all, 'stranger.test': quiet };
  const ways = (): Promise<unknown> => page.run('isClicked || ways()');

  await page.load('https://school.test/');
  await expect.poll(ways).toEqual(atOnce);
  // The browser begins these documents in other ways.
  await page.load('https://school.test/again');
  await expect.poll(ways).toEqual(atOnce);
  await page.run('heard.before = []');
  page.reload();
  await expect.poll(ways).toEqual(atOnce);
  const { x, y } = (await page.run(`document.querySelector('iframe').getBoundingClientRect().toJSON()`)) as DOMRect;
  await host.remote.mouse(window, x + 20, y + 20);
  await expect.poll(ways).toEqual({ ...atOnce, 'stranger.test': ['click', ...quiet] });
});
