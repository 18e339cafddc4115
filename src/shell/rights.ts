// Whom the client trusts, and with what. All of the host asks this file, in the client, in pages and in the documents of
// windows; nothing else decides who somebody is. So this file and `addresses` need nothing but the language.
import { isEntitled, LOCAL_HOST } from './addresses/hosts';
import { schemeAddress } from './addresses/schemes';
import { isNearby, isOnThisMachine, isSameMachine } from './addresses/nearby';

/** What a document is, by its origin. */
export type Kind =
  /** A page of the client's own folders, unpacked course-ware included. */
  | 'own'
  /** A page of the school. */
  | 'school'
  /** Whatever the client serves under one of its schemes. */
  | 'scheme'
  /** Anything at a mere service of the school, such as a drawing that a pupil has uploaded. */
  | 'service'
  /** A page of a program on this machine. The client's own server of course-ware is one. */
  | 'machine'
  /** The browser's own page around a PDF. */
  | 'viewer'
  | 'stranger';

/** No other page has this origin, and no page can open one of it. */
const PDF_VIEWER = 'chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai';

const trusted: readonly Kind[] = ['own', 'school'];
const near: readonly Kind[] = [...trusted, 'scheme', 'machine'];

/** What documents may do, and which kinds of them. */
const rights = {
  /** Speak to the client: its requests, messages and plug-ins, and the log. The home page opens rooms only for these. */
  call: trusted,
  /** Camera, microphone and full screen. The browser tells only the origin of who wants them. */
  useDevices: trusted,
  /** Have files saved on the pupil's computer. The school may keep them at a host that has no pages. */
  saveFiles: [...trusted, 'service'],

  /** Send the pupil's login to the school, and read what it answers. Others get what the school answers to anybody. */
  readAsPupil: trusted,
  /** Read the files that the client keeps for the pupil. */
  readFiles: trusted,
  /** Show and run what lies beside the document in the client's folders, even in a sandbox. */
  loadFiles: ['own'],
  /** Read what the client serves under its schemes. */
  readSchemes: near,
  /** Reach the services of this machine, and of the machines in its network. */
  reachNearby: near,
  /** Open web sockets to the school that carry the pupil's login. Everybody may open some without it. */
  connectAsPupil: near,

  /** Have workers that several pages share. The client cannot watch their web sockets. */
  shareWorkers: [...trusted, 'machine'],
  /** Have workers that outlive their page. */
  leaveWorkers: trusted,

  /** Show alerts and questions, which look like the client's own. */
  ask: near,
  /** Open the print preview, which covers the window. */
  print: trusted,
  /** Open the browser's dialog for passkeys, which covers the window. */
  showPasskeys: near,
  /** Play sound before the person has clicked. */
  playSound: near,

  /** Keep any amount of data in its own address, however often that changes. Course-ware keeps its state there. */
  fillAddress: near,
  /** Write any number of lines to the console. Those who make course-ware need to see them. */
  fillConsole: near,
  /** Lead the page around it to another address. */
  leadPage: trusted,
  /** Be in a frame without a sandbox. The browser shows no PDF in one, and course-ware has PDFs. */
  beFree: near,
  /** Bring other documents into a frame, and leave them all their rights. */
  bring: [...near, 'viewer'],
  /** Send a frame on to another document without counting as who has chosen that. */
  redirect: [...near, 'service'],
  /** Be what a window shows. It has neither an address bar nor a way back. */
  fillWindow: [...trusted, 'service'],
} satisfies Record<string, readonly Kind[]>;

export type Right = keyof typeof rights;

/** A stranger that fills a whole view may do there what every page may do in a browser. */
const ofWholePages: readonly Right[] = ['ask', 'print', 'playSound', 'fillAddress', 'fillConsole', 'leadPage'];
/** A page in a sandbox must still be able to show something. */
const inSandboxes: readonly Right[] = ['loadFiles'];

/** What is known of a document. */
export interface Standing {
  kind: Kind;
  /** It is no frame inside another document. */
  isTop: boolean;
  /** A stranger has chosen its address, or that of a document around it, and with it perhaps what it does. */
  isBrought: boolean;
  /** The school has put it into a sandbox, which takes its origin away. */
  isSandboxed: boolean;
}

/** Whose documents are whose, by their hosts. Both lists have the form that `isEntitled` takes. */
export interface Hosts {
  /** Hosts that serve pages. */
  hosts: readonly string[];
  /** Further hosts of the same owner. */
  serviceHosts: readonly string[];
}

export function kindOf(address: string, { hosts, serviceHosts }: Hosts): Kind {
  if (isEntitled(address, [LOCAL_HOST])) return 'own';
  if (isEntitled(address, hosts)) return 'school';
  if (isEntitled(address, serviceHosts)) return 'service';
  if (schemeAddress(address) !== address) return 'scheme';
  if (isOnThisMachine(address)) return 'machine';
  return address === PDF_VIEWER ? 'viewer' : 'stranger';
}

/** Whether it belongs to the school, so that requests to it carry the pupil's login. */
export const isOfSchool = (kind: Kind): boolean => kind === 'school' || kind === 'service';

export const has = (kind: Kind, right: Right): boolean => (rights[right] as readonly Kind[]).includes(kind);

export function may({ kind, isTop, isBrought, isSandboxed }: Standing, right: Right): boolean {
  if (isTop && ofWholePages.includes(right)) return true;
  const isLocked = isSandboxed && !inSandboxes.includes(right);
  return has(isBrought || isLocked ? 'stranger' : kind, right);
}

/** Whether the document is trusted with it, and does not merely do it like every page that fills a whole view. */
export const mayAnywhere = (standing: Standing, right: Right): boolean => may({ ...standing, isTop: false }, right);

/**
 * Whether a document of this origin may reach an address. A page from another machine in the network may still reach that
 * machine.
 */
export const mayReach = (address: string, origin: string, mayReachNearby: boolean): boolean =>
  mayReachNearby || !isNearby(address) || isSameMachine(address, origin);
