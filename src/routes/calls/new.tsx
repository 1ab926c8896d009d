export { NewCallScreen as default } from '@/features/calls/new-call/new-call-screen';
