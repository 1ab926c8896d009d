import { Platform, StyleSheet, View } from 'react-native';
import { canShareFiles } from '@/platform/share-file';
import { saveMediaLabel } from '@/session/desktop-shell';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';

interface MediaViewerMenuProps {
  /** Whether the file can be copied, saved and shared. */
  canDownload: boolean;
  onDownload(): void;
  onShare(): void;
  onCopy?(): void;
  onReply?(): void;
  canDelete?: boolean;
  onDelete?(): void;
  onClose(): void;
  /** Distance from the top of the window, at its right edge. */
  topOffset: number;
  /** Opens the menu at this position instead. */
  at?: { x: number; y: number } | null;
}

export function MediaViewerMenu(props: MediaViewerMenuProps) {
  const { canDownload, onDownload, onShare, onCopy, onReply, canDelete, onDelete } = props;
  const { onClose, topOffset, at } = props;
  const disabled = !canDownload;
  const items: (ActionMenuItem | false | undefined)[] = [
    onCopy && { icon: 'copy', label: 'Копировать', onPress: onCopy, disabled },
    // In a browser, saving means downloading.
    { icon: 'download', label: saveMediaLabel(Platform.OS === 'web'), onPress: onDownload, disabled },
    canShareFiles() && { icon: 'share-2', label: 'Поделиться', onPress: onShare, disabled },
    onReply && { icon: 'corner-up-left', label: 'Ответить', onPress: onReply },
    canDelete && onDelete && { icon: 'trash-2', label: 'Удалить', onPress: onDelete, destructive: true },
  ];
  return (
    <View style={styles.layer}>
      <ActionMenu
        items={items}
        {...(at ? { at } : { topOffset, rightOffset: 12 })}
        width={250}
        backdropOpacity={0.2}
        onClose={onClose}
      />
    </View>
  );
}

const styles = StyleSheet.create({ layer: { ...StyleSheet.absoluteFill, zIndex: 10 } });
