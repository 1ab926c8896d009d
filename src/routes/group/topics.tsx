export { GroupTopicsScreen as default } from '@/features/groups/group-topics-screen';
