// Lists as the school gives them. No such packages exist: put in your own to see a download succeed.

function resource(sourceType: number, pkgName = '') {
  const digest = sourceType.toString(16).padStart(32, '0');
  const url = `https://static.korvani.test/samples/${digest}.zip`;
  return { digest, url, sourceType, upgrade: 0, h5AppVersion: 0, appType: 0, pkgName };
}

export const themeSample = [{ sourceList: [resource(12), resource(11)], liveRoomIdList: [8130] }];

const plainTypes = [1, 2, 3, 4, 5, 9, 10, 11, 12, 13, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 130, 152, 420, 520];
const codeTypes = [80, 81, 85, 101, 102, 103, 104, 105, 106, 107, 110, 112, 113, 500];

const lecture = [
  ...plainTypes.map((type) => resource(type)),
  ...codeTypes.map((type) => resource(type, `package-${type}`)),
].map((record, index) => {
  const mirrors = [record.url, record.url.replace('static.', 'mirror.')].slice(0, 1 + (index % 2));
  // The first record has no mirror.
  return { ...record, resourceSize: 100, ...(index > 0 && { cdnUrlList: mirrors.map((url) => ({ url })) }) };
});

export const preDownloadSample = [{ id: '123', lecture }];
