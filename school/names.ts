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
  /** A stranger: its pages are not the school's and are entitled to nothing. */
  elsewhere: 'www.elsewhere.test',
} as const;

/** Other people's services, for which the school stands in. */
export const publicHosts = {
  ipLookup: 'ip.elsewhere.test',
  ipLocation: 'location.elsewhere.test',
  searchPortal: 'search.elsewhere.test',
  directoryPortal: 'directory.elsewhere.test',
} as const;

export type HostName = keyof typeof hosts;

export const domains = ['korvani.test', 'velkina.test', 'elsewhere.test'];

/** What the certificate holds and what the client looks up at the demo school's port. */
export const namePatterns = domains.flatMap((domain) => [domain, `*.${domain}`]);
