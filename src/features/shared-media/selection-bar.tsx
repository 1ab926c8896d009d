import type Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Text, View } from 'react-native';
import { forwardSharedItems, goToSharedMessage } from '@/features/navigation/shared-message';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { useEscapeKey } from '@/ui/back-press';
import { IconButton } from '@/ui/icon-button';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';
import { deleteSharedItems } from './delete-items';
import { saveSharedItem } from './shared-items';

/** Actions on the selected entries. */
export function SharedMediaSelectionBar({ wide }: { wide: boolean }) {
  const styles = useStyles();
  const { selected, clear } = useSharedMediaSelection();
  const entries = [...selected.values()];
  const [firstEntry] = entries;
  useEscapeKey(entries.length > 0, clear);
  if (!firstEntry) return null;
  return (
    <View style={styles.bar}>
      <BarButton icon="x" label="Отменить выделение" onPress={clear} />
      <Text style={styles.count} accessibilityLiveRegion="polite">
        {entries.length}
      </Text>
      {entries.length === 1 ? (
        <BarButton
          icon="eye"
          label="Перейти к сообщению"
          onPress={() => goToSharedMessage(firstEntry, wide)}
        />
      ) : null}
      <BarButton icon="corner-up-right" label="Переслать" onPress={() => void forwardSharedItems(entries)} />
      <BarButton icon="trash-2" label="Удалить" onPress={() => void deleteSharedItems(entries)} />
    </View>
  );
}

interface BarButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  onPress(): void;
}

function BarButton({ icon, label, onPress }: BarButtonProps) {
  return <IconButton icon={icon} size={21} hitSlop={10} label={label} onPress={onPress} />;
}

/** Context menu of the entry that was right-clicked, over the whole screen. */
export function SharedMediaContextMenu({ wide }: { wide: boolean }) {
  const menu = useSharedMediaSelection((state) => state.menu);
  if (!menu) return null;
  const { item, x, y } = menu;
  const close = () => useSharedMediaSelection.setState({ menu: null });
  const items: (ActionMenuItem | false)[] = [
    { icon: 'eye', label: 'Перейти к сообщению', onPress: () => goToSharedMessage(item, wide) },
    Boolean(item.attachment) && {
      icon: 'download',
      label: 'Сохранить как…',
      onPress: () => void saveSharedItem(item),
    },
    { icon: 'corner-up-right', label: 'Переслать', onPress: () => void forwardSharedItems([item]) },
    { icon: 'trash-2', label: 'Удалить', destructive: true, onPress: () => void deleteSharedItems([item]) },
  ];
  return (
    // In its own window, because the page may be a card that would clip the menu.
    <ModalWindow label="Действия" onRequestClose={close}>
      <ActionMenu items={items} at={{ x, y }} transparentBackdrop onClose={close} />
    </ModalWindow>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 20,
    height: 48,
    paddingHorizontal: 16,
    borderBottomWidth: 1,
    borderBottomColor: colors.divider,
    backgroundColor: colors.surface,
  },
  count: { flex: 1, color: colors.text, fontSize: 16, fontWeight: '700' },
}));
