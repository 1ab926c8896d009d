import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { spaceIdOf } from '@/model/spaces';
import type { LocalConversationRecord } from '@/storage/types';
import { useSpacesStore } from '@/store/spaces-store';
import { toast } from '@/store/toast';
import { ActionMenu } from '@/ui/action-menu';

/** A bot can be talked to in every space: its chat of another one may not be the one that is wanted. */
export function isBotOfAnotherSpace(chat: LocalConversationRecord): boolean {
  const { activeSpaceId } = useSpacesStore.getState();
  return chat.participantIsBot && chat.participantId !== null && spaceIdOf(chat) !== activeSpaceId;
}

interface BotChoiceMenuProps {
  chat: LocalConversationRecord;
  onClose(): void;
  /** The menu itself opens the bot's chat of this space. */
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
