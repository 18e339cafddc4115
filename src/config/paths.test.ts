import { expect, it } from 'vitest';
import { buildPaths, getAllPathConfig } from './paths';

const inputs = { appName: 'A', projectFolder: '/app', sourceFolder: '/app/src' };

it('keeps local data beside the roaming folder on Windows', () => {
  const paths = buildPaths({
    ...inputs,
    isWindows: true,
    folders: (name) => (name === 'appData' ? 'C:\\Users\\Roaming\\AppData\\Roaming' : `C:\\${name}\\x.exe`),
  });
  const local = 'C:\\Users\\Roaming\\AppData\\Local\\A\\DivoDadeviv\\';
  expect(paths).toMatchObject({
    APP_USER_LOCAL_DATA_PATH: local,
    APP_LOCAL_TEMP_PATH: 'C:\\Users\\Roaming\\AppData\\Local\\A\\Temp\\',
    APP_LOG_PATH: `${local}log\\`,
    APP_MEDIA_LOG_PATH: `${local}log\\krvsdk`,
    APP_USER_DATA_PATH: 'C:\\Users\\Roaming\\AppData\\Roaming\\A',
    APP_EXE_ROOT_PATH: 'C:\\exe',
  });
});

it('puts local data below the application data elsewhere', () => {
  const paths = buildPaths({ ...inputs, isWindows: false, folders: (name) => `/u/${name}` });
  expect(paths).toMatchObject({
    APP_USER_LOCAL_DATA_PATH: '/u/appData/A/DivoDadeviv/',
    APP_LOCAL_TEMP_PATH: '/u/appData/A/Temp/',
    APP_USER_AIMODEL_TEMP_PATH: '/u/appData/A/DivoDadeviv/Temp/AIModeResource/temp',
  });
});

it('gives pages a record of their own', () => {
  getAllPathConfig().STATIC_PATH = 'changed';
  expect(getAllPathConfig().STATIC_PATH).not.toBe('changed');
  expect(Object.values(getAllPathConfig()).filter(Boolean)).toHaveLength(22);
});
