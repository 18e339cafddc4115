/** A switch of the runtime file may be a number, a text or a boolean, depending on who wrote the file. */
export const isOn = (flag: unknown): boolean => Boolean(flag) && flag !== '0';
