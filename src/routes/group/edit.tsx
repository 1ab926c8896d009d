export { GroupEditScreen as default } from '@/features/groups/group-edit-screen';
