import type { PageMessenger as PlainMessenger } from '@/shell';
import type { PrivateMessenger } from './privateChannels';

/** Carries whatever it is given. */
export type { PlainMessenger };

/** The client's end in a page. It knows the private channels, and carries everything else as it is. */
export type PageMessenger = PrivateMessenger & PlainMessenger;
