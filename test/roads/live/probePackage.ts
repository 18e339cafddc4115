// Course-ware that lists what a page may expect of its server and its browser, and whether it gets that here. The list
// can be read in the class itself. Most of its files are long, since the client sends those in a way of their own.
import { PNG } from 'pngjs';
import { publish } from '@school/services/packages';

/**
 * `longWasm` writes this number in three groups of seven bits, so it has to stay below 2 ** 21.
 */
const LONG = 300_000;
/**
 * Scripts take it as a comment, so it can stand before their first import. The page wraps it in a
 * comment of HTML.
 */
const filling = `/*${' '.repeat(LONG)}*/`;

/** Text in which each "\xNN" is a byte, since Node.js cannot write GBK. */
const bytes = (text: string): Buffer => Buffer.from(text, 'latin1');
/** "课件" */
const WORD = '\xbf\xce\xbc\xfe';

/**
 * The colours come from a fixed sequence of pseudo-random numbers, so each call gives the same
 * picture. Of its 360,000 bytes, the 270,000 for colours hardly shrink when compressed.
 */
function longPicture(): Buffer {
  const picture = new PNG({ width: 300, height: 300 });
  // Without a pattern, compression cannot make it small.
  for (let at = 0, value = 1; at < picture.data.length; at++) {
    // The product stays below 2 ** 53, so it is exact. The first value is 48,271, which gives
    // 48,271 % 256 = 143 as the first byte.
    value = (value * 48_271) % 2_147_483_647;
    // Every fourth byte is the opacity. It has to be 255, since the probe tells a drawn picture
    // from an empty canvas by that.
    picture.data[at] = at % 4 === 3 ? 255 : value % 256;
  }
  return PNG.sync.write(picture);
}

/** An empty module with a section that programs ignore. */
function longWasm(): Buffer {
  // The length of the section, lowest seven bits first, with the high bit set on every byte but
  // the last. 300,000 gives 0xe0, 0xa7, 0x12, since 96 + 39 * 128 + 18 * 16,384 = 300,000.
  const length = [0x80 | (LONG & 127), 0x80 | ((LONG >> 7) & 127), LONG >> 14];
  // The signature and the version take eight bytes, and the ninth is 0, the number of a custom
  // section. The zeros that follow begin with the length of the section's name, so the name is
  // empty.
  return Buffer.concat([bytes('\0asm\x01\0\0\0\0'), Buffer.from(length), Buffer.alloc(LONG)]);
}

/** One second of a loud tone. */
function longSound(): Buffer {
  // One channel with two bytes for each sample, so a second takes 2 * 44,100 bytes. With the
  // header of 44 bytes the file has 88,244, the size that the probe expects from the server.
  const [rate, size] = [44_100, 88_200];
  const sound = Buffer.alloc(44 + size);
  sound.write('RIFF\0\0\0\0WAVEfmt ', 'latin1');
  // The length of all that follows this field, which is the whole file without its first eight
  // bytes.
  sound.writeUInt32LE(36 + size, 4);
  // Two of these values hold a pair of 16-bit fields, the lower half first: 0x10001 is plain
  // samples (1) in one channel (1), and 0x100002 is two bytes for each sample of 16 bits.
  [16, 0x10001, rate, 2 * rate, 0x100002].forEach((value, index) => sound.writeUInt32LE(value, 16 + 4 * index));
  sound.write('data', 36);
  sound.writeUInt32LE(size, 40);
  // The peak of 20,000 out of 32,768 is about 206 in the bytes of an analyser, where silence is
  // 128. The probe waits for a level above 200, so a quieter tone would fail.
  for (let at = 0; at < size / 2; at++) sound.writeInt16LE(Math.round(20_000 * Math.sin(at / 16)), 44 + 2 * at);
  return sound;
}

/**
 * The items run one after the other, and each has ten seconds. Only the result `true` counts as
 * met. Anything else goes into `missing` with the name of the item: `false`, "late", or the text
 * of an error, so that one failure does not stop the rest. A late item is not cancelled and may
 * still run beside the next one. The sizes in the list belong to the files below: "beside.js" has
 * 24 bytes, and the range from 4 to 80,003 includes both ends, so it has 80,000.
 */
const script = `${filling}
import { beside } from './beside.js';

const message = (source) => new Promise((done, fail) => {
  source.onmessage = ({ data }) => done(data);
  source.onerror = () => fail(new Error('not loaded'));
});
const frame = (src, more = {}) => new Promise((onload) => {
  document.body.append(Object.assign(document.createElement('iframe'), { src, onload, hidden: true, ...more }));
});
const picture = async (more) => {
  const image = Object.assign(new Image(), more, { src: 'picture.png' });
  await image.decode();
  return image;
};
const isDrawn = (image) => {
  const context = document.createElement('canvas').getContext('2d');
  context.drawImage(image, 0, 0);
  return context.getImageData(0, 0, 1, 1).data[3] === 255;
};
const encoding = async (page, word) => {
  await frame(page);
  const { document, word: ofScript } = frames[frames.length - 1];
  return document.body.textContent.trim() === word && ofScript === word;
};

const expectations = {
  'a long page': () => document.title === 'Probe',
  'a module beside a long one': () => beside === 1,
  'a module from the root of the package': async () => (await import('/inner/fromRoot.js')).beside === 1,
  'a worker': async () => (await message(new Worker('worker.js'))) === 'works',
  'a worker that is a module': async () => (await message(new Worker('moduleWorker.js', { type: 'module' }))) === 1,
  'WebAssembly while it loads': async () => Boolean(await WebAssembly.compileStreaming(fetch('empty.wasm'))),
  'the points of a picture': async () => isDrawn(await picture()) && isDrawn(await picture({ crossOrigin: '' })),
  'a picture as a texture': async () => {
    const gl = document.createElement('canvas').getContext('webgl');
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, await picture());
    return gl.getError() === gl.NO_ERROR;
  },
  'a sound that passes through the page': async () => {
    const context = new AudioContext();
    const analyser = context.createAnalyser();
    const sound = Object.assign(new Audio('tone.wav'), { loop: true });
    context.createMediaElementSource(sound).connect(analyser);
    await sound.play();
    const levels = new Uint8Array(analyser.fftSize);
    for (let tries = 0; tries < 100 && !levels.some((level) => level > 200); tries++) {
      await new Promise((done) => setTimeout(done, 50));
      analyser.getByteTimeDomainData(levels);
    }
    await context.close();
    sound.pause();
    return levels.some((level) => level > 200);
  },
  'a file of 40 MB': async () => (await (await fetch('large.bin')).arrayBuffer()).byteLength === 40 * 2 ** 20,
  'a part of a file': async () => {
    const answer = await fetch('tone.wav', { headers: { range: 'bytes=4-80003' } });
    return answer.status === 206 && (await answer.arrayBuffer()).byteLength === 80000;
  },
  'the size of a file before it is loaded': async () => {
    const sizeOf = async (name) => {
      const answer = await fetch(name, { method: 'HEAD' });
      return (await answer.text()) === '' && answer.headers.get('content-length');
    };
    return (await sizeOf('beside.js')) === '24' && (await sizeOf('tone.wav')) === '88244';
  },
  'a long file for a long request': async () =>
    (await fetch('tone.wav', { method: 'POST', body: 'a'.repeat(5_000_000) })).ok,
  'a file with signs in its name': async () => (await fetch('折扣 50%+1.txt')).ok,
  'a long script in a sandbox': async () => {
    const heard = message(window);
    await frame('sandboxed.html', { sandbox: 'allow-scripts' });
    return (await heard) === 'null';
  },
  'the page of a folder, with its own encoding': () => encoding('gbk', '课件'),
  'a page that does not name its encoding': () => encoding('plain.html', '课件'),
};

const list = document.querySelector('ul');
window.missing = [];
for (const [name, isMet] of Object.entries(expectations)) {
  const isLate = new Promise((done) => setTimeout(done, 10_000, 'late'));
  const result = await Promise.race([isLate, Promise.resolve().then(isMet).catch(String)]);
  list.append(Object.assign(document.createElement('li'), { textContent: (result === true ? '✓ ' : '✗ ') + name }));
  if (result !== true) missing.push([name, result]);
}
window.isDone = true;
`;

/**
 * The title stands behind the filling, so it is only right if the page arrived beyond it. The
 * inline script runs before the module, which a browser defers until the page is parsed. So the
 * hooks are in place before the long script starts. A triggered hook first gives the view its
 * size, and then reports that it is finished.
 */
const page = `<!doctype html><meta charset="utf-8"><!--${filling}--><title>Probe</title><ul></ul><script>
  const { invokeMethod, bvManager } = ZI2Dodeve;
  window.__CONTAINER_SDK__ = {
    async triggerHook(hookName) {
      const name = new URLSearchParams(location.search).get('__browserViewName__');
      await bvManager.updateBrowserView({ name, bounding: { x: 0, y: 0, width: 600, height: 400 } });
      invokeMethod.hookFinished({ hookName });
    },
  };
  invokeMethod.hookFinished({ hookName: 'LOAD' });
</script><script type="module" src="probe.js"></script>`;

/**
 * The test looks for "/81_" in the address of the view, so the number has to agree with it. The
 * names are those that the script requests. The files in "gbk" are bytes, as text would be stored
 * in another encoding, and "word.js" has no encoding of its own but takes that of its page.
 * "plain.html" must not name one, since that is what its item is about.
 */
export const probePackage = () =>
  publish(81, {
    'index.html': page,
    'container-signal.json': JSON.stringify({ signalNo: [] }),
    'probe.js': script,
    'beside.js': 'export const beside = 1;',
    // The address of this module is not below the package, but the module beside it is still found.
    'inner/fromRoot.js': `export * from './besideThat.js';`,
    'inner/besideThat.js': 'export const beside = 1;',
    'worker.js': `${filling} postMessage('works');`,
    'moduleWorker.js': `${filling} import { beside } from './beside.js'; postMessage(beside);`,
    'empty.wasm': longWasm(),
    'picture.png': longPicture(),
    'tone.wav': longSound(),
    '折扣 50%+1.txt': 'signs',
    'large.bin': Buffer.alloc(40 * 2 ** 20),
    'sandboxed.html': '<script src="origin.js"></script>',
    'origin.js': `${filling} parent.postMessage(origin, '*');`,
    'gbk/index.html': bytes(`<meta charset="gbk"><script src="word.js"></script>${WORD}`),
    'gbk/word.js': bytes(`window.word = '${WORD}';`),
    'plain.html': `<script>window.word = '课件'</script>课件`,
  });
