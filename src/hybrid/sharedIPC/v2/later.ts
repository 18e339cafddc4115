/** Request: something of a page that is still to come, by its name. It fails with the reason. */
export const LATER = 'notThereYet';
