export * from './native-push-module.web';
