export { ConversationMessageView } from './view/conversation-message-view';
