export { VerifyRedirect as default } from '@/features/auth/verify-redirect';
