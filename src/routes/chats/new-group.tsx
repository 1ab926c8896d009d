export { NewGroupScreen as default } from '@/features/groups/new-group-screen';
