// What differs from one deployment to the next, and both the SDKs and all page applications need.

/** These domains and all hosts below them are the school's. */
export const schoolDomains = ['korvani.test', 'velkina.test'];

/** All hosts that pages ask. The client itself knows its own from `serviceHosts` in the runtime file. */
export const hosts = {
  main: 'www.korvani.test',
  passport: 'passport.korvani.test',
  api: 'api.korvani.test',
  /** Delivers scripts and pictures. */
  static: 'static.korvani.test',
  /** Delivers the pictures whose names begin with these digits. */
  numberedPictures: (digits: string) => `img${digits}.korvani.test`,
  /** Collects what pupils do on a page. */
  statistics: 'stat.korvani.test',
  /** Each record of a sign-in goes to one of these. */
  signInStatistics: [1, 2, 3, 4, 5, 6].map((n) => `stat${n}.korvani.test`),
};

/** Where the school tries its pages before pupils get them. */
export const testHosts = {
  /** Pages on hosts whose names end like this are test pages. */
  endings: ['docker.korvani.test', 'test.korvani.test'],
  passport: 'passport-test.korvani.test',
  pictures: 'static-test.korvani.test',
  routes: 'static-docker.korvani.test',
};
