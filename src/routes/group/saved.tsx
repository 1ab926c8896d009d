export { SavedMessagesInfoScreen as default } from '@/features/groups/saved-messages-info-screen';
