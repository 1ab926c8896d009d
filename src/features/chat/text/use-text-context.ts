import { openUrl } from '@/platform/links';
import { useChatState, useChatView } from '../contract';
import type { TextContext } from './message-text';

/** What the texts of the shown chat have in common. */
export function useTextContext(): TextContext {
  const { chatId, store } = useChatView();
  const isResting = useChatState((state) => state.selectedIds !== null);
  return {
    conversationId: chatId,
    isResting,
    onPhonePress: (number) => {
      openUrl(`tel:${number}`).catch(() => store.setState({ errorLine: 'Не удалось начать звонок' }));
    },
  };
}
