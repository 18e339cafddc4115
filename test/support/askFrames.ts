/** A script for a page and its frames: `ask(frame, code)` runs code in a frame of any site, and returns its result. */
export const askFrames = `
  addEventListener('message', async ({ data, source }) => {
    if ('code' in data) source.postMessage({ id: data.id, answer: await eval(data.code) }, '*');
  });
  window.ask = (frame, code) => new Promise((done) => {
    const id = Math.random();
    addEventListener('message', ({ data }) => data.id === id && 'answer' in data && done(data.answer));
    frame.postMessage({ id, code }, '*');
  });`;
