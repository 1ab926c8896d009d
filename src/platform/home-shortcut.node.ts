export * from './home-shortcut.web';
