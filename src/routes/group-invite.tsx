export { GroupInviteScreen as default } from '@/features/groups/group-invite-screen';
