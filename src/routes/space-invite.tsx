export { SpaceInviteScreen as default } from '@/features/spaces/space-invite-screen';
