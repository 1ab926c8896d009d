import { wireConversationList } from './wiring';

export { setConversationPreviewRefresher } from './full-sync';
export { isOwnChannel, listArchivedChats, showInList, showPerson, useConversationListStore } from './list';
export { noteArchivedMutation, noteUnreadMutation } from './mutations';
export { isRenamed } from './records';
export { keepLastMessages } from './unkept';
export {
  applySpaceVisibilityLocally,
  dropHiddenSpacesLocally,
  onChatsVanished,
  tellCommentsVanished,
} from './vanished';

wireConversationList();
