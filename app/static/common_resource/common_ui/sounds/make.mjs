// Makes the sounds in this folder: `node make.mjs`. Needs ffmpeg. The sounds are committed.
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const RATE = 32_000;
const sine = (hertz, time) => Math.sin(2 * Math.PI * hertz * time);

/** `note` counts semitones above middle C. */
const bell = (note) => (time) => {
  const hertz = 261.63 * 2 ** (note / 12);
  return 0.28 * Math.exp(-6 * time) * (sine(hertz, time) + 0.3 * Math.exp(-12 * time) * sine(3 * hertz, time));
};
const knock = (time) =>
  Math.exp(-38 * time) * (0.45 * sine(210, time) + 0.25 * sine(530, time) + 0.12 * sine(1270, time));
const swell = (time) => (time < 0.75 ? 0.22 * Math.sin((Math.PI * time) / 0.75) * sine(220 + 480 * time, time) : 0);
const run = (start, step, notes) => notes.map((note, n) => [start + n * step, bell(note)]);

/** For each sound its length in seconds, then its voices, each with its start. */
const sounds = {
  right: [1.1, ...run(0, 0.09, [12, 16, 19, 24])],
  wrong: [1, ...run(0, 0.2, [7, 4])],
  bigSkill: [2, [0, swell], [0.73, knock], ...run(0.73, 0.07, [12, 19, 24, 28, 31, 36])],
  knock: [0.9, [0, knock], [0.32, knock], [0.64, knock]],
};

for (const [name, [seconds, ...voices]] of Object.entries(sounds)) {
  const samples = Float32Array.from({ length: seconds * RATE }, (_, n) => {
    const time = n / RATE;
    // A voice that began or ended at full strength would click.
    const heard = voices.map(([start, voice]) =>
      time > start ? Math.min(1, (time - start) * 400) * voice(time - start) : 0,
    );
    return Math.min(1, (seconds - time) * 10) * heard.reduce((sum, value) => sum + value);
  });
  const file = fileURLToPath(new URL(`${name}.mp3`, import.meta.url));
  const options = `-v error -y -f f32le -ar ${RATE} -i - -b:a 48k -bitexact`.split(' ');
  execFileSync('ffmpeg', [...options, file], { input: samples });
}
