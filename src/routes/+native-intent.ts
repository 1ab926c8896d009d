export { redirectSystemPath } from '@/features/navigation/deep-links';
