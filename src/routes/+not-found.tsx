export { Index as default } from '@/features/auth/index-screen';
