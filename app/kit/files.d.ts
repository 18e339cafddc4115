// The types of imported files that are not TypeScript: styles, pictures, sounds.
/// <reference types="vite/client" />

// Only the linter needs this, because it cannot read components. The type checker can.
declare module '*.vue' {
  import type { Component } from 'vue';

  const component: Component;
  export default component;
}
