import Feather from '@expo/vector-icons/Feather';
import { type ComponentRef, type RefObject, useRef } from 'react';
import { Pressable, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { useEscapeKey, useLayerFocus, useLayerKeys } from './back-press';
import type { GlyphName } from './glyphs';
import { PopIn } from './pop-in';
import { pressFill } from './press-fill';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export interface ActionMenuItem {
  icon: GlyphName;
  label: string;
  /** Tells the rows of a menu apart where their labels may be the same, or change. */
  id?: string;
  /** A switch: while it is on, its icon has the colour of the theme. */
  isOn?: boolean;
  /** The menu stays open: who wants it closed closes it here. */
  onPress: () => void;
  destructive?: boolean;
}

export interface ActionMenuProps {
  title?: string;
  items: ActionMenuItem[];
  footer?: string;
  onClose: () => void;
  /** From the bottom edge; it goes before `topOffset`. Without both the card stands in the middle. */
  bottomOffset?: number;
  topOffset?: number;
  /** From the right edge; without it the card stands in the middle. */
  rightOffset?: number;
  transparentBackdrop?: boolean;
}

/** A menu over its parent. Draw it while it is open. */
export function ActionMenu(props: ActionMenuProps) {
  const { title, items, footer, onClose, transparentBackdrop, bottomOffset, topOffset } = props;
  const styles = useStyles();
  const layer = useRef<ComponentRef<typeof View>>(null);
  useDismissOnOutsidePress(layer, onClose);
  useEscapeKey(true, onClose);
  useLayerFocus(layer);
  useLayerKeys(layer);

  return (
    <View
      ref={layer}
      style={[styles.layer, !transparentBackdrop && styles.dimmed, placement(props)]}
      aria-modal
      tabIndex={-1}
    >
      <Pressable style={styles.backdrop} onPress={onClose} tabIndex={-1} accessibilityLabel="Закрыть меню" />
      {/* It gives way where the menu would not fit below it. */}
      {bottomOffset === undefined ? <View style={{ flexShrink: 1, height: topOffset }} /> : null}
      <PopIn style={styles.shadow}>
        <View style={styles.card} role="menu" aria-label={title}>
          {title ? (
            <View style={styles.heading}>
              <Text style={styles.title} numberOfLines={1}>
                {title}
              </Text>
            </View>
          ) : null}
          {items.map((item) => (
            <MenuRow key={item.id ?? item.label} {...item} />
          ))}
          {footer ? <Text style={styles.footer}>{footer}</Text> : null}
        </View>
      </PopIn>
    </View>
  );
}

function placement({ bottomOffset, topOffset, rightOffset }: ActionMenuProps): ViewStyle {
  return {
    justifyContent:
      bottomOffset !== undefined ? 'flex-end' : topOffset !== undefined ? 'flex-start' : 'center',
    paddingBottom: bottomOffset,
    alignItems: rightOffset !== undefined ? 'flex-end' : 'center',
    paddingRight: rightOffset,
  };
}

function MenuRow({ icon, label, onPress, destructive, isOn }: ActionMenuItem) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color = destructive ? colors.danger : colors.text;
  return (
    <Pressable
      style={pressFill(styles.item, colors.fillSubtle)}
      onPress={onPress}
      accessibilityRole="menuitem"
    >
      <Feather name={icon} size={20} color={isOn ? colors.accent : color} />
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

/** Menus close through their own backdrop, so nothing is watched here. */
export function useDismissOnOutsidePress(_layer: RefObject<unknown>, _onClose: () => void) {}

const useStyles = makeStyles((colors) => ({
  layer: { ...StyleSheet.absoluteFill, outlineWidth: 0 },
  dimmed: { backgroundColor: 'rgba(0,0,0,0.5)' },
  backdrop: { ...StyleSheet.absoluteFill, cursor: 'auto' },
  shadow: { borderRadius: 14, boxShadow: '0 10px 32px rgba(0,0,0,0.24)' },
  card: { width: 280, overflow: 'hidden', borderRadius: 14, backgroundColor: colors.surfaceElevated },
  heading: {
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  title: { color: colors.textSecondary, fontSize: 13, lineHeight: 18, fontWeight: '600' },
  item: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    minHeight: 48,
    paddingHorizontal: 16,
    paddingVertical: 10,
  },
  label: { flex: 1, fontSize: 15, lineHeight: 20, fontWeight: '500' },
  footer: {
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderTopWidth: 1,
    borderTopColor: colors.border,
    color: colors.textSecondary,
    fontSize: 13,
    lineHeight: 18,
  },
}));
