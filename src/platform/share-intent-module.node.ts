export * from './share-intent-module.web';
