export { ResolveProfileByUsernameScreen as default } from '@/features/people/resolve-profile-screen';
