import Feather from '@expo/vector-icons/Feather';
import {
  Pressable,
  ScrollView,
  type StyleProp,
  Text,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';
import type { GlyphName } from './glyphs';
import { Layer } from './layer';
import { PopIn } from './pop-in';
import { pressFill } from './press-fill';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export interface ActionMenuItem {
  icon: GlyphName;
  label: string;
  /** Identifies the row if its label is not unique, or may change. */
  id?: string;
  /** For a switch: while it is on, its icon has the accent colour. */
  isOn?: boolean;
  onPress: () => void;
  /** Keeps the menu open; `onPress` may close it. Otherwise the menu closes before `onPress` runs. */
  keepsOpen?: boolean;
  destructive?: boolean;
  disabled?: boolean;
  /** Separated by a line from the rows above. */
  hasSeparator?: boolean;
}

export interface ActionMenuProps {
  title?: string;
  /** False and undefined are skipped. */
  items: (ActionMenuItem | false | undefined)[];
  footer?: string;
  onClose: () => void;
  /** Top left corner of the card, if it fits there. */
  at?: { x: number; y: number };
  /** Distance from the bottom edge; overrides `topOffset`. Without either, the card is centred. */
  bottomOffset?: number;
  topOffset?: number;
  /** Distance from the right edge; without it, the card is centred. */
  rightOffset?: number;
  transparentBackdrop?: boolean;
  /** How much the background is dimmed, from 0 to 1. */
  backdropOpacity?: number;
  width?: number;
}

/** Minimum space between the card and the edges of the window. */
const EDGE = 8;
const getSpacerSize = (position: number) => Math.max(0, position - EDGE);

/** A menu over its parent. Render it only while it is open. */
export function ActionMenu(props: ActionMenuProps) {
  const { title, items, footer, onClose, at, bottomOffset, rightOffset, width = 280 } = props;
  const { transparentBackdrop, backdropOpacity = transparentBackdrop ? 0 : 0.5, topOffset = at?.y } = props;
  const styles = useStyles();
  const horizontalAlign = at ? 'flex-start' : rightOffset !== undefined ? 'flex-end' : 'center';
  const verticalAlign =
    bottomOffset !== undefined ? 'flex-end' : topOffset !== undefined ? 'flex-start' : 'center';
  return (
    <Layer
      onLeave={onClose}
      backdropLabel="Закрыть меню"
      backdropOpacity={backdropOpacity}
      style={[
        styles.layer,
        { justifyContent: horizontalAlign, paddingRight: rightOffset },
        at && styles.positioned,
      ]}
    >
      {/* Spacers position the card. They shrink if it would not fit otherwise. */}
      {at ? <View style={[styles.spacer, { width: getSpacerSize(at.x) }]} /> : null}
      <View
        style={[styles.column, { width, justifyContent: verticalAlign, paddingBottom: bottomOffset ?? EDGE }]}
      >
        {verticalAlign === 'flex-start' ? (
          <View style={[styles.spacer, { height: getSpacerSize(topOffset!) }]} />
        ) : null}
        <PopIn style={styles.shadow}>
          <View style={styles.card} role="menu" aria-label={title}>
            {title ? (
              <View style={styles.heading}>
                <Text style={styles.title} numberOfLines={1}>
                  {title}
                </Text>
              </View>
            ) : null}
            <ScrollView style={styles.items} keyboardShouldPersistTaps="always">
              {items.map((item) =>
                item ? <ActionMenuRow key={item.id ?? item.label} {...withClose(item, onClose)} /> : null,
              )}
              {footer ? <Text style={styles.footer}>{footer}</Text> : null}
            </ScrollView>
          </View>
        </PopIn>
      </View>
    </Layer>
  );
}

const withClose = (item: ActionMenuItem, onClose: () => void): ActionMenuItem => ({
  ...item,
  onPress() {
    if (!item.keepsOpen) onClose();
    item.onPress();
  },
});

interface ActionMenuRowProps extends ActionMenuItem {
  style?: StyleProp<ViewStyle>;
  labelStyle?: StyleProp<TextStyle>;
}

/** For menus with their own layout. */
export function ActionMenuRow(props: ActionMenuRowProps) {
  const { icon, label, onPress, destructive, disabled, isOn, hasSeparator, style, labelStyle } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const color = disabled ? colors.textSecondary : destructive ? colors.danger : colors.text;
  return (
    <Pressable
      style={pressFill([styles.item, hasSeparator && styles.separated, style], colors.fillSubtle)}
      onPress={onPress}
      disabled={disabled}
      accessibilityRole="menuitem"
      accessibilityLabel={label}
    >
      <Feather name={icon} size={20} color={isOn ? colors.accent : color} />
      <Text style={[styles.label, { color }, labelStyle]}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: { flexDirection: 'row' },
  spacer: { flexShrink: 1, pointerEvents: 'none' },
  positioned: { paddingHorizontal: EDGE },
  column: { maxWidth: '100%', paddingTop: EDGE, pointerEvents: 'box-none' },
  shadow: { maxHeight: '100%', borderRadius: 14, boxShadow: '0 10px 32px rgba(0,0,0,0.24)' },
  card: { flexShrink: 1, overflow: 'hidden', borderRadius: 14, backgroundColor: colors.surfaceElevated },
  items: { flexGrow: 0 },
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
    outlineOffset: -3,
  },
  separated: { borderTopWidth: 1, borderTopColor: colors.divider },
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
