export { BlobImpl } from './blob';
export { DigestTransform, type DigestOptions } from './digestTransform';
export { Headers } from './headers';
export { defaultOptions, type RequestOptions } from './options';
export { ProgressCallbackTransform, type Progress } from './progressTransform';
export { request } from './request';
export { ResponseImpl } from './response';
