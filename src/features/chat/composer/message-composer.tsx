import Feather from '@expo/vector-icons/Feather';
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import { Pressable, View } from 'react-native';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { GlyphName } from '@/ui/glyphs';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../contract';
import { sendComposedText } from '../sends/send-message';
import { pasteFiles, stagedIn, takesFiles } from '../sends/staging';
import { ComposerDocument, ordered, type Selection } from './composer-document';
import { EditBanner, ReplyBar } from './composer-headers';
import { measureComposer } from './composer-height';
import type { FormatAction } from './format-actions';
import { FormatLinkSheet } from './format-link-sheet';
import { FormatMenu } from './format-menu';
import { Microphone } from './microphone';
import { RecordingRow } from './recording-row';
import { RichTextInput } from './rich-text-input';
import type { RichTextInputHandle } from './rich-text-input-types';
import { StagedFiles } from './staged-files';
import { useWordEmojis } from './suggestions/emoji-word-bar';
import { FloatingSuggestions } from './suggestions/floating-suggestions';
import { SuggestionPanel } from './suggestions/suggestion-panel';
import { useDraftAndTyping } from './use-typing-notices';
import { useIsLocked, useIsRecording, useVoice, type Voice } from './use-voice';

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
  const voice = useVoice();
  const { cancelRecording } = voice;
  const isRecording = useIsRecording(voice);
  const mayAttach = useChatState(takesFiles) && !isEditing;
  const wordEmojis = useWordEmojis(message);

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
      discardRecording: cancelRecording,
    };
    return () => {
      view.composer = null;
    };
  }, [view, message, cancelRecording]);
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

  const send = (text = message.finishedMarkup) => {
    if (!text && stagedIn(view.store.getState()).length === 0) return;
    if (!isEditing) message.replace('');
    void sendComposedText(view, text);
  };

  const format = (action: FormatAction) => {
    if (action === 'link') setLinkFor(ordered(message.selection));
    else message.format(action);
  };

  return (
    <KeyboardStickyView pointerEvents="box-none" offset={{ closed: 0, opened: bottom }}>
      <FloatingSuggestions message={message} wordEmojis={wordEmojis} isEditing={isEditing} onSend={send} />
      <View
        style={[styles.composer, { paddingBottom: bottom + 8 }]}
        onLayout={(event) => measureComposer(view, event)}
      >
        <View style={styles.bar}>
          {isEditing ? <EditBanner /> : null}
          <ReplyBar />
          <StagedFiles />
          <SuggestionPanel message={message} />
          <View style={styles.row}>
            <FormatMenu
              message={message}
              focused={focused && wordEmojis.length === 0}
              onFormat={format}
              onSystemMenu={(shown) => input.current?.setSystemMenu?.(shown)}
            />
            <RichTextInput
              ref={input}
              document={message}
              placeholder="Сообщение"
              onFocusChange={setFocused}
              onFormat={format}
              onSubmit={() => send()}
              onPasteFiles={(files) => void pasteFiles(view, files)}
            />
            {mayAttach && !isRecording ? <AttachButton /> : null}
            {isRecording ? <RecordingRow voice={voice} /> : null}
            <RightButton
              message={message}
              voice={voice}
              mayRecord={mayAttach}
              isEditing={isEditing}
              onSend={() => send()}
            />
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

function AttachButton() {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel="Прикрепить"
      style={styles.round}
      onPress={() => view.store.setState({ attachMenuOpen: true })}
    >
      <Feather name="paperclip" size={19} color={colors.textSecondary} />
    </Pressable>
  );
}

interface RightButtonProps {
  message: ComposerDocument;
  voice: Voice;
  mayRecord: boolean;
  isEditing: boolean;
  onSend(): void;
}

/** Sends what there is; with nothing to send it is the microphone. */
function RightButton({ message, voice, mayRecord, isEditing, onSend }: RightButtonProps) {
  const styles = useStyles();
  const isBlank = useSyncExternalStore(message.subscribe, () => message.isBlank);
  const hasFiles = useChatState((state) => stagedIn(state).length > 0);
  const isRecording = useIsRecording(voice);
  const isEmpty = isBlank && !hasFiles;
  if (useIsLocked(voice)) {
    return <RoundButton icon="check" label="Отправить" onPress={() => void voice.stopRecording(true)} />;
  }
  if (isRecording || (isEmpty && mayRecord)) {
    return (
      <>
        <View style={styles.round} />
        <Microphone voice={voice} />
      </>
    );
  }
  return (
    <RoundButton
      icon={isEditing ? 'check' : 'send'}
      label={isEditing ? 'Сохранить' : 'Отправить'}
      disabled={isEmpty}
      onPress={onSend}
    />
  );
}

interface RoundButtonProps {
  icon: GlyphName;
  label: string;
  disabled?: boolean;
  onPress(): void;
}

function RoundButton({ icon, label, disabled, onPress }: RoundButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...keepFocusOnPress}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={[styles.round, styles.send, disabled && styles.off]}
      onPress={onPress}
    >
      <Feather name={icon} size={18} color={colors.onAccent} />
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
  round: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: 18 },
  send: { backgroundColor: colors.accent },
  off: { opacity: 0.4 },
}));
