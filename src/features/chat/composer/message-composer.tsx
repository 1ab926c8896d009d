import Feather from '@expo/vector-icons/Feather';
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import { Pressable, View } from 'react-native';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatView } from '../contract';
import { sendComposedText } from '../sends/send-message';
import { ComposerDocument, ordered, type Selection } from './composer-document';
import { EditBanner, ReplyBar } from './composer-headers';
import type { FormatAction } from './format-actions';
import { FormatLinkSheet } from './format-link-sheet';
import { FormatMenu } from './format-menu';
import { RichTextInput } from './rich-text-input';
import type { RichTextInputHandle } from './rich-text-input-types';
import { SlashSuggestions } from './slash-suggestions';
import { useDraftAndTyping } from './use-typing-notices';

interface MessageComposerProps {
  initialText: string;
  isEditing: boolean;
}

export function MessageComposer({ initialText, isEditing }: MessageComposerProps) {
  const styles = useStyles();
  const view = useChatView();
  const { bottom } = useSafeAreaInsets();
  const input = useRef<RichTextInputHandle>(null);
  const [message] = useState(() => new ComposerDocument(initialText));
  const [focused, setFocused] = useState(false);
  const [linkFor, setLinkFor] = useState<Selection | null>(null);
  const report = useDraftAndTyping(!isEditing);

  const reportChange = useEffectEvent(() => report(message.markup));
  useEffect(() => {
    let shown = message.doc;
    return message.subscribe(() => {
      if (message.doc === shown) return; // only the caret moved
      shown = message.doc;
      reportChange();
    });
  }, [message]);

  useEffect(() => {
    view.composer = {
      focus: () => input.current?.focus(),
      blur: () => input.current?.blur(),
      restoreText: (markup) => message.restore(markup),
    };
    return () => {
      view.composer = null;
    };
  }, [view, message]);
  useEffect(() => {
    // Beside the list a chat is chosen to write in it; on a phone the keyboard would cover it.
    if (isEditing || (view.embedded && isMouseDevice())) input.current?.focus();
  }, [isEditing, view]);

  // Selecting messages puts the composer away for a while: the edit goes on with what was typed.
  useEffect(() => {
    const edited = view.store.getState().editTarget?.messageId;
    return () => {
      const { editTarget } = view.store.getState();
      if (!editTarget || editTarget.messageId !== edited) return;
      view.store.setState({ editTarget: { ...editTarget, initialText: message.markup } });
    };
  }, [view, message]);

  const send = () => {
    if (message.isBlank) return;
    const text = message.finishedMarkup;
    if (!isEditing) message.replace('');
    void sendComposedText(view, text);
  };

  const format = (action: FormatAction) => {
    if (action === 'link') setLinkFor(ordered(message.selection));
    else message.format(action);
  };

  return (
    <KeyboardStickyView offset={{ closed: 0, opened: bottom }}>
      <View style={[styles.composer, { paddingBottom: bottom + 8 }]}>
        <View style={styles.bar}>
          {isEditing ? <EditBanner /> : null}
          <ReplyBar />
          <SlashSuggestions message={message} />
          <View style={styles.row}>
            <FormatMenu
              message={message}
              focused={focused}
              onFormat={format}
              onSystemMenu={(shown) => input.current?.setSystemMenu?.(shown)}
            />
            <RichTextInput
              ref={input}
              document={message}
              placeholder="Сообщение"
              onFocusChange={setFocused}
              onFormat={format}
              onSubmit={send}
            />
            <SendButton message={message} isEditing={isEditing} onPress={send} />
          </View>
        </View>
      </View>
      {linkFor ? (
        <FormatLinkSheet
          message={message}
          range={linkFor}
          onClose={() => {
            setLinkFor(null);
            requestAnimationFrame(() => input.current?.focus());
          }}
        />
      ) : null}
    </KeyboardStickyView>
  );
}

interface SendButtonProps {
  message: ComposerDocument;
  isEditing: boolean;
  onPress(): void;
}

function SendButton({ message, isEditing, onPress }: SendButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const blank = useSyncExternalStore(message.subscribe, () => message.isBlank);
  return (
    <Pressable
      {...keepFocusOnPress}
      disabled={blank}
      accessibilityRole="button"
      accessibilityLabel={isEditing ? 'Сохранить' : 'Отправить'}
      style={[styles.send, blank && styles.off]}
      onPress={onPress}
    >
      <Feather name={isEditing ? 'check' : 'send'} size={18} color={colors.onAccent} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  composer: { paddingHorizontal: 8, paddingTop: 6 },
  bar: {
    width: '100%',
    maxWidth: 900,
    alignSelf: 'center',
    borderRadius: 22,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 4, padding: 4, paddingLeft: 8 },
  send: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    backgroundColor: colors.accent,
  },
  off: { opacity: 0.4 },
}));
