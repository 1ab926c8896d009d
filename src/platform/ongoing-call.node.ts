export * from './ongoing-call.web';
