export { SpaceAddMemberScreen as default } from '@/features/spaces/space-add-member-screen';
