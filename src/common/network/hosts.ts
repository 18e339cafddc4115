/** In the name of a host it stands for the school's test environment. */
export const TEST_DOMAIN = 'tallyhelm';
