export { UserProfileScreen as default } from '@/features/people/user-profile-screen';
