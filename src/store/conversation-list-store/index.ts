import { wireConversationList } from './wiring';

export {
  isOwnChannel,
  listArchivedChats,
  showInList,
  updatePersonInLists,
  useConversationListStore,
} from './list';
export { noteArchivedMutation, noteUnreadMutation } from './mutations';
export { isRenamed } from './records';
export {
  applySpaceVisibilityLocally,
  dropHiddenSpacesLocally,
  notifyCommentsRemoved,
  onChatsRemoved,
} from './removed-chats';
export { savePreviews } from './unsaved-chats';

wireConversationList();
