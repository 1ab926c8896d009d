export { notifyLocalMessagesChanged, onLocalMessagesChanged } from './changes';
export * from './history';
export * from './outbox';
export * from './reactions';
export * from './read-marks';
export * from './records';
export * from './shown';
export * from './sync-state';
export * from './views';
