export { SecretChatsScreen as default } from '@/features/chat-list/secret-chats-screen';
