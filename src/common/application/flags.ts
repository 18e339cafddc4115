/** Switches of the runtime file are numbers, texts or truth values, by who wrote them. */
export const isOn = (flag: unknown): boolean => Boolean(flag) && flag !== '0';
