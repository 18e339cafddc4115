/** The names under which the school is reached. All lead to the one port of the demo school. */
export const hosts = {
  /** Main site: home page, accounts, switches. */
  www: 'www.korvani.test',
  /** Teaching site: class rooms and their pages. */
  course: 'course.korvani.test',
  api: 'api.korvani.test',
  /** Scripts, pictures, course-ware. */
  static: 'static.korvani.test',
  /** The school's second main site. */
  velkina: 'www.velkina.test',
  /** Another site. Its pages do not belong to the school, and have no rights in the client. */
  elsewhere: 'www.elsewhere.test',
} as const;

/** Services of other providers, which the demo school replaces. */
export const publicHosts = {
  ipLookup: 'ip.elsewhere.test',
  ipLocation: 'location.elsewhere.test',
  searchPortal: 'search.elsewhere.test',
  directoryPortal: 'directory.elsewhere.test',
} as const;

export type HostName = keyof typeof hosts;

export const domains = ['korvani.test', 'velkina.test', 'elsewhere.test'];

/** The names in the certificate. The client finds all of them at the demo school's port. */
export const namePatterns = domains.flatMap((domain) => [domain, `*.${domain}`]);
