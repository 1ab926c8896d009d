export * from './audio-mode.web';
