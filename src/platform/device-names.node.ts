export * from './device-names.web';
