export { ScheduledMessagesScreen as default } from '@/features/chat/scheduled/scheduled-messages-screen';
