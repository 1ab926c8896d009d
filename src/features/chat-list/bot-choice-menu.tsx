import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { spaceIdOf } from '@/model/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { ActionMenu } from '@/ui/action-menu';

/** Bots have a separate chat in each space, so the one in another space may not be the one the user wants. */
export function isBotOfAnotherSpace(chat: LocalConversationRecord): boolean {
  const { activeSpaceId } = useSpacesStore.getState();
  return chat.participantIsBot && chat.participantId !== null && spaceIdOf(chat) !== activeSpaceId;
}

interface BotChoiceMenuProps {
  chat: LocalConversationRecord;
  onClose(): void;
  /** Called when the menu opens the bot's chat in the active space. */
  onOpenHere(): void;
  onOpenChat(chat: LocalConversationRecord): void;
}

export function BotChoiceMenu({ chat, onClose, onOpenHere, onOpenChat }: BotChoiceMenuProps) {
  const openHere = async () => {
    const { activeSpaceId } = useSpacesStore.getState();
    try {
      await openOrDraftDirectChat(chat.participantId ?? '', activeSpaceId, { inThisSpace: true });
    } catch {
      toast('Не удалось открыть чат');
    }
  };
  return (
    <ActionMenu
      onClose={onClose}
      items={[
        {
          icon: 'clock',
          label: 'К истории',
          onPress: () => {
            useSpacesStore.getState().setActiveSpace(spaceIdOf(chat));
            onOpenChat(chat);
          },
        },
        {
          icon: 'message-circle',
          label: 'Открыть здесь',
          onPress: () => {
            onOpenHere();
            void openHere();
          },
        },
      ]}
    />
  );
}
