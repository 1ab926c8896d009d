export * from './page-notes.web';
