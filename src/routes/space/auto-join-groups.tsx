export { AutoJoinGroupsScreen as default } from '@/features/spaces/auto-join-groups-screen';
