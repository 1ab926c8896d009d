export { ChannelAccessScreen as default } from '@/features/groups/channel-access-screen';
