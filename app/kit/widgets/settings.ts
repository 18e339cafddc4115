// What differs from one deployment to the next.

export const settings = {
  /** Collects what pupils do on a page. */
  logHost: 'stat.korvani.test',
  staticHost: 'static.korvani.test',
  imageHost: 'https://static.korvani.test/pictures/',
  testImageHost: 'https://static-test.korvani.test/pictures/',
  numberedImageHost: (digits: string) => `https://img${digits}.korvani.test/pictures/`,
};
