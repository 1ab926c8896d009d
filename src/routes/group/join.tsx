export { JoinGroupScreen as default } from '@/features/groups/join-group-screen';
