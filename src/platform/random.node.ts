export { randomBytes, randomUuid } from './random.web';
