export { ArchivedChatsScreen as default } from '@/features/chat-list/archived-chats-screen';
