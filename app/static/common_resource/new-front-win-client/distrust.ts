import { getUrlParam } from '@kit/query';

/** What the pupil can do if the client has refused the school's certificate. The client names the reason in the address. */
const advice: Readonly<Record<string, string>> = {
  clock: '电脑的时间不对，请校准日期和时间后刷新',
  expired: '学校网站的安全证书已过期，请告诉老师',
  early: '学校网站的安全证书尚未生效，请告诉老师',
  name: '这个网络打开的不是学校网站，请先登录网络或换一个网络，再刷新',
  authority: '无法确认学校网站的安全证书，请先登录网络或换一个网络，再刷新',
};

/** Empty if the certificate is not to blame. */
export const notice = advice[getUrlParam('distrust') ?? ''] ?? '';
