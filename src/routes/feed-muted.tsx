export { FeedMutedScreen as default } from '@/features/feed/feed-muted-screen';
