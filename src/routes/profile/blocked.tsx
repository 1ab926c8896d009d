export { BlockedUsersScreen as default } from '@/features/people/blocked-users-screen';
