export { SecurityScreen as default } from '@/features/privacy/security-page';
