export { ScheduledMessagesScreen as default } from '@/features/chat/scheduled-messages-screen';
