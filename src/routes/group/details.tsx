export { GroupDetailsScreen as default } from '@/features/groups/group-details-screen';
