// The system's sound can go at any time, for example if its service restarts. That is no fault of what is played.

/** The person may have pulled out the only speaker for good. */
const LONGEST_S = 90;

/** Without a device for sound, the browser would play in silence. It names devices only to secure pages. */
const hasSound = async (): Promise<boolean> =>
  !isSecureContext || (await navigator.mediaDevices.enumerateDevices()).some(({ kind }) => kind === 'audiooutput');

/** Resolves when there is sound again, or when that takes too long. */
export async function soundIsBack(longest = LONGEST_S): Promise<void> {
  for (let seconds = 0; seconds < longest; seconds++) {
    await new Promise((done) => setTimeout(done, 1000));
    if (await hasSound()) return;
  }
}
