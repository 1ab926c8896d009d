import { useRouter } from 'expo-router';
import { useState } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getSavedConversation } from '@/api/conversations-api';
import { useAssistantSwitch } from '@/features/bots/assistants/assistant-switch';
import { openChatScreen } from '@/features/navigation/open-chat';
import { CreateSpaceModal } from '@/features/spaces/joining/create-space-modal';
import { nonGlobalSpaceId } from '@/model/spaces';
import { appAlert } from '@/store/alert-store';
import { useSpacesStore } from '@/store/spaces-store';
import { ActionMenu } from '@/ui/action-menu';

const MENU_OFFSET = 58;

export function ChatsHeaderMenu({ onClose }: { onClose(): void }) {
  const router = useRouter();
  const { top } = useSafeAreaInsets();
  const [isCreatingSpace, setCreatingSpace] = useState(false);
  const assistantSwitch = useAssistantSwitch();
  const openSaved = async () => {
    try {
      const { activeSpaceId: spaceId } = useSpacesStore.getState();
      await openChatScreen(
        async () => (await getSavedConversation(nonGlobalSpaceId({ spaceId }) ?? undefined)).id,
      );
    } catch {
      appAlert('Не удалось открыть «Избранное»', 'Проверьте подключение и попробуйте ещё раз.');
    }
  };
  if (isCreatingSpace) {
    return <CreateSpaceModal visible onClose={onClose} onCreate={useSpacesStore.getState().createSpace} />;
  }
  return (
    <ActionMenu
      items={[
        { icon: 'users', label: 'Создать группу', onPress: () => router.push('/chats/new-group') },
        { icon: 'radio', label: 'Создать канал', onPress: () => router.push('/channel/new') },
        {
          icon: 'layers',
          label: 'Создать пространство',
          keepsOpen: true,
          onPress: () => setCreatingSpace(true),
        },
        { icon: 'bookmark', label: 'Избранное', onPress: () => void openSaved() },
        assistantSwitch,
      ]}
      onClose={onClose}
      topOffset={top + MENU_OFFSET}
      rightOffset={12}
    />
  );
}
