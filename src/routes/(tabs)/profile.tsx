export { ProfileScreen as default } from '@/features/people/profile-screen';
