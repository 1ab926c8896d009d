export { ShareScreen as default } from '@/features/chat-list/share-screen';
