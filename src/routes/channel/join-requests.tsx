export { JoinRequestsScreen as default } from '@/features/groups/join-requests-screen';
