import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import type { MarkupDoc } from '@/model/markup';
import { isStyleActive, linkAt } from '@/model/rich-text-editing';
import { useEscapeKey } from '@/ui/back-press';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type ComposerDocument, normalizeSelection, type Selection } from './composer-document';
import { FORMAT_ACTIONS, type FormatAction } from './format-actions';

interface FormatMenuProps {
  message: ComposerDocument;
  focused: boolean;
  onFormat(action: FormatAction): void;
  /** Closes the system's menu for selected text, which would cover this one. */
  dismissSystemMenu(): void;
  /** Lets the system show its menu again. */
  releaseSystemMenu(): void;
  /** Rendered instead while no text is selected. */
  children?: ReactNode;
}

/** Offers formatting while text is selected. */
export function FormatMenu(props: FormatMenuProps) {
  const { message, focused, onFormat, dismissSystemMenu, releaseSystemMenu, children } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [open, setOpen] = useState(false);
  const selection = useSyncExternalStore(message.subscribe, () => message.selection);
  const doc = useSyncExternalStore(message.subscribe, () => message.doc);
  const hasSelection = focused && selection.start !== selection.end;
  const onSelectionEnd = useEffectEvent(releaseSystemMenu);
  useEffect(() => {
    if (hasSelection) return () => onSelectionEnd();
  }, [hasSelection]);
  useEscapeKey(open, () => setOpen(false));
  if (!hasSelection) {
    if (open) setOpen(false);
    return children;
  }
  const choose = (action: FormatAction) => {
    setOpen(false);
    onFormat(action);
  };
  return (
    <View style={styles.anchor}>
      {open ? (
        <View style={styles.card} accessibilityRole="menu">
          <ScrollView keyboardShouldPersistTaps="always">
            {FORMAT_ACTIONS.map(({ action, label, shortcut }) => (
              <Pressable
                key={action}
                {...keepFocusOnPress}
                accessibilityRole="menuitem"
                style={({ pressed }) => [styles.item, pressed && styles.pressed]}
                onPress={() => choose(action)}
              >
                <Text
                  style={[
                    styles.label,
                    styles[getLabelStyle(action)],
                    isActive(doc, selection, action) && styles.active,
                  ]}
                >
                  {label}
                </Text>
                {isMouseDevice() ? <Text style={styles.shortcut}>{shortcut}</Text> : null}
              </Pressable>
            ))}
          </ScrollView>
        </View>
      ) : null}
      <Pressable
        {...keepFocusOnPress}
        accessibilityRole="button"
        accessibilityLabel="Форматирование"
        aria-expanded={open}
        style={styles.button}
        onPress={() => {
          dismissSystemMenu();
          setOpen(!open);
        }}
      >
        <Feather name="edit-3" size={19} color={open ? colors.accent : colors.textSecondary} />
      </Pressable>
    </View>
  );
}

const INLINE_STYLES = ['bold', 'italic', 'underline', 'strike', 'mono'] as const;

const getLabelStyle = (action: FormatAction) =>
  INLINE_STYLES.find((inlineStyle) => inlineStyle === action) ?? 'plain';

function isActive(doc: MarkupDoc, selection: Selection, action: FormatAction): boolean {
  const { start, end } = normalizeSelection(selection);
  if (action === 'link') return linkAt(doc, start, end) !== null;
  const style = action === 'quote' ? action : INLINE_STYLES.find((inlineStyle) => inlineStyle === action);
  return style ? isStyleActive(doc, style, start, end) : false;
}

const useStyles = makeStyles((colors) => ({
  anchor: { zIndex: 20 }, // above the text, which may have several lines
  button: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center' },
  card: {
    position: 'absolute',
    left: -4,
    bottom: 44,
    width: 250,
    maxHeight: 300,
    overflow: 'hidden',
    borderRadius: 14,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 8px 28px rgba(0,0,0,0.28)',
  },
  item: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    height: 46,
    paddingHorizontal: 16,
  },
  pressed: { backgroundColor: colors.fillSubtle },
  label: { flexShrink: 1, color: colors.text, fontSize: 15 },
  active: { color: colors.accent },
  shortcut: { color: colors.textSecondary, fontSize: 11 },
  plain: {},
  bold: { fontWeight: '700' },
  italic: { fontStyle: 'italic' },
  underline: { textDecorationLine: 'underline' },
  strike: { textDecorationLine: 'line-through' },
  mono: { fontFamily: 'monospace' },
}));
