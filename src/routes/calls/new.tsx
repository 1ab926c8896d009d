export { NewCallScreen as default } from '@/features/calls/new-call-screen';
