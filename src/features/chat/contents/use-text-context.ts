import { openUrl } from '@/platform/links';
import { useChatState, useChatView } from '../chat-view';
import { openChatSearch } from '../search/open-search';
import type { TextContext } from '../text/message-text';

/** Returns the context shared by all texts of the open chat. */
export function useTextContext(): TextContext {
  const view = useChatView();
  const { chatId, store } = view;
  const ignoresTaps = useChatState((state) => state.selectedIds !== null);
  return {
    conversationId: chatId,
    ignoresTaps,
    onHashtagPress: (hashtag) => openChatSearch(view, hashtag),
    onPhonePress: (number) => {
      store.setState({ errorLine: null });
      openUrl(`tel:${number}`).catch(() => store.setState({ errorLine: 'Не удалось начать звонок' }));
    },
  };
}
