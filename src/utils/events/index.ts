export * from './emitter';
export * from './eventHub';
export * from './eventRegister';
