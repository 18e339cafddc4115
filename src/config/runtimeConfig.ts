import { readRuntimeFile } from './runtimeFile';

const file = readRuntimeFile();

/** The runtime file as it was when the process started. */
export const runtimeConfig = file.config;

/** Returns a key or token from the runtime file, or the built-in one if the file has none. */
export const secretSetting = (name: string, builtIn: string): string => file.secrets[name] ?? builtIn;
