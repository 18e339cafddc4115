// Codes and texts of the monitoring lines.

/** Codes of the signal log points. */
export const SignLogCode = {
  GetSignFromLocal: 11,
  ContainerLoadSign: 9,
  ContainerInitSign: 8,
  CenterSign: 2,
  KeepLiveSign: 7,
} as const;
export type SignLogCode = (typeof SignLogCode)[keyof typeof SignLogCode];

/** Where a logged signal came from. */
export const SignFrom = {
  ShortLive: 0,
  KeepLive: 1,
  StreamingMedia: 2,
  Local: 3,
  UnKnow: 4,
} as const;
export type SignFrom = (typeof SignFrom)[keyof typeof SignFrom];

export const containerErrorCode = () =>
  new Map<number, string>([
    [1, 'container-初始化异常（bv、bw创建异常）'],
    [2, 'container-执行逻辑异常（提供方法执行异常）'],
    [3, 'container-事件监听异常（bw、bv的监听事件有异常抛出）'],
  ]);

export const containerUbsCodeUbs = () =>
  new Map<number, string>([
    [1, 'container-初始化成功（bv、bw创建成功）'],
    [2, 'container-执行逻辑成功（提供方法执行成功）'],
    [3, 'container-事件监听成功（bw、bv的监听事件成功）'],
  ]);

export const nodePlayerCodeUbs = () =>
  new Map<number, string>([
    [1, '播放器-开始初始化'],
    [2, '播放器-初始化成功'],
    [3, '播放器-开始渲染'],
    [4, '播放器-拖动进度'],
  ]);

export const nodePlayerCodeError = () => new Map<number, string>([[1, '播放器-初始化失败']]);

export const interRoomCodeUbs = () =>
  new Map<number, string>([
    [1, '进教室-进入init页'],
    [2, '进教室-进入下载页'],
    [3, '进教室-开始下载'],
    [4, '进教室-下载成功'],
    [5, '进教室-解压成功'],
    [6, '进教室-cocos课件写入成功'],
    [7, '进教室-开始回执FE信息'],
    [8, '进教室-进入直播间'],
    [9, '进教室-开始解压'],
  ]);

// @offered: all that follows.

export const interRoomCodeError = () =>
  new Map<number, string>([
    [1, '进教室-缺少课件数据'],
    [2, '进教室-缺少ui配置'],
    [3, '进教室-下载失败'],
    [4, '进教室-解压失败'],
  ]);

export const signLogCodeUbs = () =>
  new Map<number, string>([
    [8, '信令-容器接收到信令'],
    [2, '信令-中控流程'],
    [7, '信令-长连接数据'],
    [11, '信令-本地信令获取'],
    [9, '信令-容器load完毕'],
  ]);
