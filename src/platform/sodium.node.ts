export * from './sodium.web';
