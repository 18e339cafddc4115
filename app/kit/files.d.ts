// What the bundler makes of files that are no TypeScript: styles, pictures, sounds.
/// <reference types="vite/client" />

// For the linter alone, which cannot look into components; the type checker reads them.
declare module '*.vue' {
  import type { Component } from 'vue';

  const component: Component;
  export default component;
}
