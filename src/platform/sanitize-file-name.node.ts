export * from './sanitize-file-name.web';
