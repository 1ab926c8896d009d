export * from './yield-to-render.web';
