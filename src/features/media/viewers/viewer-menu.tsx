import Feather from '@expo/vector-icons/Feather';
import { type ComponentRef, useRef } from 'react';
import { Platform, Pressable, StyleSheet, Text, View } from 'react-native';
import { canShareFiles } from '@/platform/share-file';
import { saveMediaLabel } from '@/session/desktop-shell';
import { useBackPress, useLayerFocus, useLayerKeys } from '@/ui/back-press';
import type { GlyphName } from '@/ui/glyphs';
import { PopIn } from '@/ui/pop-in';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

export const VIEWER_MENU_WIDTH = 250;

interface MediaViewerMenuProps {
  /** The file is here: it can be copied, saved and shared. */
  canDownload: boolean;
  onDownload(): void;
  onShare(): void;
  onCopy?(): void;
  onReply?(): void;
  canDelete?: boolean;
  onDelete?(): void;
  onClose(): void;
  /** From the top of the window, at its right edge. */
  topOffset: number;
  /** Where the card begins instead. */
  at?: { x: number; y: number } | null;
}

/** Over a viewer, while it is open. Whoever opened it closes it, also when an entry was chosen. */
export function MediaViewerMenu(props: MediaViewerMenuProps) {
  const { canDownload, onDownload, onShare, onCopy, onReply, canDelete, onDelete, onClose } = props;
  const { topOffset, at } = props;
  const styles = useStyles();
  const layer = useRef<ComponentRef<typeof View>>(null);
  useBackPress(true, onClose);
  useLayerFocus(layer);
  useLayerKeys(layer);
  // What a browser saves is a download.
  const saveLabel = saveMediaLabel(Platform.OS === 'web');
  const place = at ? { left: at.x, top: at.y } : { right: 12, top: topOffset };
  return (
    <View ref={layer} style={styles.layer} aria-modal tabIndex={-1}>
      <Pressable
        style={StyleSheet.absoluteFill}
        onPress={onClose}
        tabIndex={-1}
        accessibilityLabel="Закрыть меню"
      />
      <PopIn style={[styles.place, place]}>
        <View style={styles.card} role="menu">
          {onCopy ? (
            <MenuItem icon="copy" label="Копировать" onPress={onCopy} disabled={!canDownload} />
          ) : null}
          <MenuItem icon="download" label={saveLabel} onPress={onDownload} disabled={!canDownload} />
          {canShareFiles() ? (
            <MenuItem icon="share-2" label="Поделиться" onPress={onShare} disabled={!canDownload} />
          ) : null}
          {onReply ? <MenuItem icon="corner-up-left" label="Ответить" onPress={onReply} /> : null}
          {canDelete && onDelete ? (
            <MenuItem icon="trash-2" label="Удалить" onPress={onDelete} destructive />
          ) : null}
        </View>
      </PopIn>
    </View>
  );
}

interface MenuItemProps {
  icon: GlyphName;
  label: string;
  onPress(): void;
  destructive?: boolean;
  disabled?: boolean;
}

function MenuItem({ icon, label, onPress, destructive, disabled }: MenuItemProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color = disabled ? colors.textSecondary : destructive ? colors.danger : colors.text;
  return (
    <Pressable
      style={disabled ? styles.item : pressFill(styles.item, colors.surface)}
      onPress={onPress}
      disabled={disabled}
      accessibilityRole="menuitem"
    >
      <Feather name={icon} size={20} color={color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: { ...StyleSheet.absoluteFill, zIndex: 10, outlineWidth: 0, backgroundColor: 'rgba(0,0,0,0.2)' },
  place: { position: 'absolute', borderRadius: 14, boxShadow: '0 10px 32px rgba(0,0,0,0.24)' },
  card: {
    width: VIEWER_MENU_WIDTH,
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
  },
  item: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    minHeight: 48,
    paddingHorizontal: 16,
    paddingVertical: 10,
  },
  label: { flex: 1, fontSize: 15, lineHeight: 20, fontWeight: '500' },
}));
