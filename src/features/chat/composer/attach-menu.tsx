import { StyleSheet, View } from 'react-native';
import { pickFile, pickImage } from '@/features/media/picking/sources';
import type { StagedAttachment } from '@/features/media/picking/staged';
import { ActionMenu } from '@/ui/action-menu';
import { useChatState, useChatView } from '../contract';
import { attachContact } from '../sends/attach-contact';
import { attachPlace } from '../sends/attach-place';
import { attachPoll } from '../sends/attach-poll';
import { stageFiles } from '../sends/staging';

/** Where files for the message come from. Over the whole chat, beside the paperclip. */
export function AttachMenu() {
  const view = useChatView();
  const open = useChatState((state) => state.attachMenuOpen);
  const composerHeight = useChatState((state) => state.composerHeight);
  if (!open) return null;
  const close = () => view.store.setState({ attachMenuOpen: false });
  const stageFrom = async (pick: () => Promise<StagedAttachment[]>) => {
    close();
    view.store.setState({ errorLine: null });
    stageFiles(view, await pick());
    view.composer?.focus();
  };
  return (
    <View style={styles.layer}>
      <ActionMenu
        items={[
          { icon: 'image', label: 'Галерея', onPress: () => void stageFrom(pickImage) },
          { icon: 'file', label: 'Файл', onPress: () => void stageFrom(pickFile) },
          { icon: 'map-pin', label: 'Геопозиция', onPress: () => attachPlace(view) },
          { icon: 'bar-chart-2', label: 'Опрос', onPress: () => attachPoll(view) },
          { icon: 'user', label: 'Контакт', onPress: () => attachContact(view) },
        ]}
        onClose={close}
        bottomOffset={composerHeight + 8}
        rightOffset={12}
        transparentBackdrop
      />
    </View>
  );
}

const styles = StyleSheet.create({
  // As wide as the composer.
  layer: {
    ...StyleSheet.absoluteFill,
    zIndex: 30,
    maxWidth: 916,
    marginHorizontal: 'auto',
  },
});
