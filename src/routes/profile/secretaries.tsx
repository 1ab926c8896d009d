export { SecretariesScreen as default } from '@/features/bots/secretaries-screen';
