export * from './biometrics.web';
