export { ChatListScreen as default } from '@/features/chat-list/chat-list-screen';
