export { NewChannelScreen as default } from '@/features/groups/new-channel-screen';
