// The types of imported files that are not TypeScript: styles, pictures, sounds.
/// <reference types="vite/client" />

// Only the linter needs this, because it cannot read components. The type checker can.
declare module '*.vue' {
  import type { Component } from 'vue';

  const component: Component;
  export default component;
}

// The whole package as one object, which its types leave out.
declare module 'lodash-es/lodash.default.js' {
  import * as lodash from 'lodash-es';

  export default lodash;
}

// The player without its code for streams, which has no types of its own.
declare module 'video.js/core.es.js' {
  export { default } from 'video.js';
}
