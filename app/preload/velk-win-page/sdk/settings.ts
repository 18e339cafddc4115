// What differs from one deployment to the next, and both the SDKs and all page applications need.

/** These domains and all hosts below them are the school's. */
export const schoolDomains = ['korvani.test', 'velkina.test'];
