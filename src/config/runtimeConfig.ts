import { readRuntimeFile } from './runtimeFile';

const file = readRuntimeFile();

/** The runtime file as it was when the process started. */
export const runtimeConfig = file.config;

/** A key or token: the runtime file's, else the built-in one. */
export const secretSetting = (name: string, builtIn: string): string => file.secrets[name] ?? builtIn;
