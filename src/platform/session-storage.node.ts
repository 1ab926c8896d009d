export * from './session-storage.web';
