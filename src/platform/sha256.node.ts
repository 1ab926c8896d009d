export * from './sha256.web';
