// What differs between deployments and several applications need. Their own settings include these.

export const settings = {
  /** These and all hosts below them are the school's. The login SDK repeats the list as `webDomains`. */
  schoolDomains: ['korvani.test', 'velkina.test'],
  imageHost: 'https://static.korvani.test/pictures/',
  testImageHost: 'https://static-test.korvani.test/pictures/',
  numberedImageHost: (digits: string) => `https://img${digits}.korvani.test/pictures/`,
};
