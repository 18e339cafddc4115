// The banners, entrances and works of the programme page, and what a click on them does.
import { $vd } from '../../shell/monitoring/tracking';
import { $openPage } from '../../shell/webPage';
import { $toast } from '../../shell/widgets/toast';

export interface Banner {
  bannerId?: number;
  imgUrl?: string;
  jumpUrl?: string;
  /** If this is set, the page opens at half the width. */
  screenType?: number;
}

export interface Entry {
  title?: string;
  subTitle?: string;
  link?: string;
  /** Shown instead of opening the link. */
  toast?: string;
  screenType?: number;
}

export interface Entrances {
  creationCenter?: Entry & { buttonList?: (Entry & { type?: number; icon?: string })[] };
  contest?: Entry;
  fingering?: Entry;
}

export interface Product {
  user?: { avatar?: string; name?: string };
  work?: { coverImgUrl?: string; subjectId?: number; title?: string; jumpUrl?: string; practiceId?: number };
}

export const Subject = { scratch: 40, python: 41 } as const;

const reports = {
  banner: (id?: number) => $vd.track('GTS_003', { bannerid: id }),
  creation: (id?: number) => $vd.track('GTS_004', { subject_button: String(id ?? '') }),
  exam: () => $vd.track('GTS_005'),
  finger: () => $vd.track('GTS_006'),
};

export function openEntry(entry: Entry | undefined, kind: keyof typeof reports, id?: number): void {
  const { link, toast, screenType } = entry ?? {};
  if (!link && !toast) return;
  reports[kind](id);
  if (toast) $toast({ msg: toast });
  else $openPage({ loadUrl: link, screenType, isCheckLogin: kind !== 'banner' });
}

export function openWork({ work }: Product): void {
  if (!work?.jumpUrl) return;
  $vd.track('GTS_007', { worksid: work.practiceId, workssubject: work.subjectId });
  $openPage({ loadUrl: work.jumpUrl, isCheckLogin: false, type: 1 });
}
