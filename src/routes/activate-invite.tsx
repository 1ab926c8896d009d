export { ActivateInviteScreen as default } from '@/features/auth/activate-invite-screen';
