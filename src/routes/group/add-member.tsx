export { AddMemberScreen as default } from '@/features/groups/add-member-screen';
