export * from './let-draw.web';
