export { SpaceGroupsScreen as default } from '@/features/spaces/space-groups-screen';
