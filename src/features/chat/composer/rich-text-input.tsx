import { requireOptionalNativeModule } from 'expo';
import {
  type ComponentRef,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { findNodeHandle, Text, TextInput } from 'react-native';
import { segmentMarkup } from '@/model/markup-render';
import { afterNextFrame } from '@/ui/after-next-frame';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { Selection } from './composer-document';
import { INPUT_MAX_HEIGHT, INPUT_MIN_HEIGHT, type RichTextInputProps } from './rich-text-input-types';
import { createSystemFormatMenu, type TextFormatMenuModule } from './system-format-menu';

/** Null in a build without the native module. */
const formatMenuModule = requireOptionalNativeModule<TextFormatMenuModule>('TextFormatMenu');
const systemMenu = formatMenuModule && createSystemFormatMenu(formatMenuModule);

export function RichTextInput({ document, placeholder, onFocusChange, onFormat, ref }: RichTextInputProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const input = useRef<ComponentRef<typeof TextInput>>(null);
  const [height, setHeight] = useState(INPUT_MIN_HEIGHT);
  const doc = useSyncExternalStore(document.subscribe, () => document.doc);
  /** Set only when the composer moves the caret: while the user types, it would already be outdated. */
  const [selection, setSelection] = useState<Selection>();
  /**
   * Set while the caret waits for the field to display a new text: React Native would otherwise move it in
   * the old one.
   */
  const cancelCaretMove = useRef<() => void>(undefined);
  useEffect(() => {
    const clearCaretMove = () => {
      cancelCaretMove.current?.();
      cancelCaretMove.current = undefined;
    };
    const unsubscribe = document.subscribe(({ selectionMoved }) => {
      clearCaretMove();
      setSelection(undefined);
      if (!selectionMoved) return;
      cancelCaretMove.current = afterNextFrame(() => {
        clearCaretMove();
        setSelection(document.selection);
      });
    });
    return () => {
      clearCaretMove();
      unsubscribe();
    };
  }, [document]);
  const reportSelection = (reported: Selection) => {
    if (!cancelCaretMove.current) document.select(reported);
  };

  const withSystemMenu = (callback: (menu: NonNullable<typeof systemMenu>, viewTag: number) => void) => {
    const viewTag = systemMenu && findNodeHandle(input.current);
    if (viewTag) callback(systemMenu, viewTag);
  };
  const format = useEffectEvent(onFormat);
  useEffect(() => {
    const viewTag = systemMenu && findNodeHandle(input.current);
    return viewTag ? systemMenu.attach(viewTag, (action) => format(action)) : undefined;
  }, []);

  useImperativeHandle(ref, () => ({
    focus: () => input.current?.focus(),
    blur: () => input.current?.blur(),
    dismissSystemMenu: () => withSystemMenu((menu, viewTag) => menu.dismiss(viewTag)),
    releaseSystemMenu: () => withSystemMenu((menu, viewTag) => menu.release(viewTag)),
  }));

  return (
    <TextInput
      ref={input}
      multiline
      accessibilityLabel={placeholder}
      placeholder={placeholder}
      placeholderTextColor={colors.textSecondary}
      selection={selection}
      style={[styles.input, { height: doc.text === '' ? INPUT_MIN_HEIGHT : height }]}
      onChangeText={(text) => document.changeText(text)}
      onSelectionChange={({ nativeEvent }) => reportSelection(nativeEvent.selection)}
      onContentSizeChange={({ nativeEvent }) =>
        setHeight(Math.min(INPUT_MAX_HEIGHT, Math.max(INPUT_MIN_HEIGHT, nativeEvent.contentSize.height)))
      }
      onFocus={() => {
        withSystemMenu((menu, viewTag) => menu.reattach(viewTag));
        onFocusChange(true);
      }}
      onBlur={() => onFocusChange(false)}
    >
      {segmentMarkup(doc, /* withQuotes */ true).map(({ start, text, styles: formats, url, quote }) => (
        <Text
          key={start}
          style={[
            quote && styles.quote,
            formats.has('bold') && styles.bold,
            formats.has('italic') && styles.italic,
            formats.has('underline') && styles.underline,
            formats.has('strike') && (formats.has('underline') ? styles.underlineStrike : styles.strike),
            formats.has('mono') && styles.mono,
            url ? styles.link : null,
          ]}
        >
          {text}
        </Text>
      ))}
    </TextInput>
  );
}

const useStyles = makeStyles((colors) => ({
  input: {
    flex: 1,
    minHeight: INPUT_MIN_HEIGHT,
    maxHeight: INPUT_MAX_HEIGHT,
    paddingVertical: 4,
    paddingHorizontal: 4,
    color: colors.text,
    fontSize: 15,
    lineHeight: 20,
    textAlignVertical: 'center',
  },
  bold: { fontWeight: '700' },
  italic: { fontStyle: 'italic' },
  underline: { textDecorationLine: 'underline' },
  strike: { textDecorationLine: 'line-through' },
  underlineStrike: { textDecorationLine: 'underline line-through' },
  mono: { fontFamily: 'monospace', backgroundColor: colors.fillSubtle },
  link: { color: colors.accent, textDecorationLine: 'underline' },
  quote: { color: colors.textSecondary, backgroundColor: colors.fillSubtle },
}));
