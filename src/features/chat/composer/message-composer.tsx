import Feather from '@expo/vector-icons/Feather';
import {
  type ComponentRef,
  type ReactElement,
  type Ref,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { Keyboard, Pressable, View } from 'react-native';
import { useDraftStore } from '@/store/draft-store';
import { useHasLeftScreen } from '@/ui/cover';
import type { GlyphName } from '@/ui/glyphs';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice, rightClick } from '@/ui/pointer';
import { suppressClickAfterPress } from '@/ui/suppress-click';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { BotBarButtons, ReplyKeyboardToggle } from '../bots/bar-buttons';
import { CommandsMenu } from '../bots/commands-menu';
import { ReplyKeyboardPanel } from '../bots/reply-keyboard-panel';
import { useBotControls } from '../bots/use-bot-controls';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { KeyboardSpace, usePanelHeight } from '../keyboard/keyboard-space';
import type { KeyboardSpaceHandle } from '../keyboard/keyboard-space-props';
import { openSendLater } from '../scheduled/schedule-from-chat';
import { ScheduledButton } from '../scheduled/scheduled-button';
import { sendComposedText } from '../sends/send-message';
import { acceptsFiles, getStagedFiles, hasFiles, pasteFiles } from '../sends/staging';
import { getDraftKey } from '../threads/choose-topic';
import { AttachButtons } from './attach-buttons';
import { ComposerDocument, type Selection } from './composer-document';
import { useComposerHeight } from './composer-height';
import { EmojiPanel, setEmojiPanelOpen, useEmojiPanelState } from './emoji-panel';
import { EmojiPanelButton } from './emoji-panel-button';
import type { FormatAction } from './format-actions';
import { FormatLinkSheet } from './format-link-sheet';
import { FormatMenu } from './format-menu';
import { Microphone } from './microphone';
import { RecordingRow } from './recording-row';
import { EditBanner, ReplyBar } from './reply-and-edit-headers';
import { RichTextInput } from './rich-text-input';
import type { RichTextInputHandle } from './rich-text-input-types';
import { StagedFiles } from './staged-files';
import { FloatingSuggestions } from './suggestions/floating-suggestions';
import { SuggestionPanel } from './suggestions/suggestion-panel';
import { useEmojiSuggestions } from './suggestions/use-emoji-suggestions';
import { useDraftAndTyping, useDraftsOfDeletedTopics } from './use-draft-and-typing';
import { usePlaceholder } from './use-placeholder';
import {
  useIsRecording,
  useIsRecordingLocked,
  useVoiceRecorder,
  type VoiceRecorder,
} from './use-voice-recorder';

/** Holding the send button this long opens the menu for scheduling the message. */
const HOLD_MS = 350;

/** Returns the text of the message being edited, or else the draft. */
function getInitialText(view: ChatView): string {
  const { editTarget } = view.store.getState();
  return editTarget?.initialText ?? useDraftStore.getState().draftsByConversation[getDraftKey(view)] ?? '';
}

export function MessageComposer({ isEditing }: { isEditing: boolean }) {
  const styles = useStyles();
  const view = useChatView();
  const input = useRef<RichTextInputHandle>(null);
  const keyboardSpace = useRef<KeyboardSpaceHandle>(null);
  const [message] = useState(() => new ComposerDocument(getInitialText(view)));
  const [focused, setFocused] = useState(false);
  /** The menu that temporarily replaces the keyboard. */
  const [keyboardReplacement, setKeyboardReplacement] = useState<ReactElement | null>(null);
  const isKeyboardReplaced = useChatState(({ sheet }) => sheet !== null && sheet === keyboardReplacement);
  const [linkRange, setLinkRange] = useState<Selection | null>(null);
  const reportText = useDraftAndTyping(!isEditing);
  useDraftsOfDeletedTopics(message, !isEditing);
  const voice = useVoiceRecorder();
  const { cancelRecording } = voice;
  const isRecording = useIsRecording(voice);
  const canAttach = useChatState(acceptsFiles) && !isEditing;
  const hasEmojiPanel = useChatState(({ detail }) => detail?.type !== 'system') && !isEditing;
  const panel = useEmojiPanelState();
  const bot = useBotControls((focused && !isMouseDevice()) || panel.isOpen);
  const defaultPlaceholder = usePlaceholder();
  const placeholder = bot.keyboard?.keyboard.placeholder || defaultPlaceholder;
  const hasText = useSyncExternalStore(message.subscribe, () => message.doc.text !== '');
  const emojiSuggestions = useEmojiSuggestions(message);
  const panelHeight = usePanelHeight();
  const { barHeight, measureProps } = useComposerHeight(panel.isOpen ? panelHeight : 0);

  const reportChange = useEffectEvent(() => {
    reportText(message.markup);
    if (!isEditing) return;
    // Stored in the view, so that the edit survives selection mode, a visit to another chat, or a reload.
    view.store.setState(({ editTarget }) => ({
      editTarget: editTarget && { ...editTarget, initialText: message.markup },
    }));
  });
  useEffect(() => {
    let lastDoc = message.doc;
    return message.subscribe(() => {
      if (message.doc === lastDoc) return; // only the caret moved
      lastDoc = message.doc;
      reportChange();
    });
  }, [message]);

  useEffect(() => {
    view.composer = {
      focus: () => input.current?.focus(),
      blur: () => input.current?.blur(),
      restoreText: (markup) => message.restore(markup),
      addLine: (text) => message.addLine(text),
      removeText: (markup) => message.remove(markup),
      discardRecording: cancelRecording,
    };
    return () => {
      view.composer = null;
    };
  }, [view, message, cancelRecording]);
  // After the window was widened, the chat's full-width screen may still cover the pane with this composer,
  // which then cannot get the focus.
  const isCovered = useHasLeftScreen();
  const hasFocused = useRef(false);
  useEffect(() => {
    if (isCovered || hasFocused.current) return;
    hasFocused.current = true;
    // With a mouse, users open a chat to write in it. On a phone, the keyboard would cover the chat.
    if (isEditing || isMouseDevice()) input.current?.focus();
  }, [isEditing, isCovered]);

  const send = (text = message.finishedMarkup) => {
    if (!text && !hasFiles(view.store.getState())) return;
    if (!isEditing) message.replace('');
    setEmojiPanelOpen(view, false);
    void sendComposedText(view, text);
  };

  const openScheduleMenu = () => {
    if (message.isBlank || getStagedFiles(view.store.getState()).length > 0) return;
    suppressClickAfterPress(); // the menu opens under the finger
    setEmojiPanelOpen(view, false);
    input.current?.blur();
    openSendLater(view, { text: message.finishedMarkup, markup: message.markup });
    if (focused || panel.isOpen) setKeyboardReplacement(view.store.getState().sheet);
  };

  const trackFocus = (isFocused: boolean) => {
    setFocused(isFocused);
    // An on-screen keyboard replaces the panel.
    if (isFocused && !isMouseDevice()) setEmojiPanelOpen(view, false);
    if (isFocused) bot.closePanels();
  };
  const dismissKeyboard = () => {
    setEmojiPanelOpen(view, false);
    if (!isMouseDevice()) input.current?.blur();
  };
  const togglePanel = () => {
    setEmojiPanelOpen(view, !panel.isOpen);
    if (panel.isOpen) {
      setFocused(true); // reserves the space for the keyboard from now on
      input.current?.focus();
    } else if (!isMouseDevice()) {
      input.current?.blur();
    }
  };

  const format = (action: FormatAction) => {
    if (action === 'link') setLinkRange(message.linkedRange);
    else message.format(action);
  };

  return (
    <View pointerEvents="box-none">
      {panel.isExpanded ? null : (
        <FloatingSuggestions
          message={message}
          emojiSuggestions={emojiSuggestions}
          isEditing={isEditing}
          onSend={send}
        />
      )}
      <View style={styles.composer} {...measureProps}>
        {isEditing ? null : <ReplyKeyboardPanel controls={bot} />}
        <View style={styles.bar}>
          {isEditing ? <EditBanner /> : <ReplyBar />}
          <StagedFiles />
          <SuggestionPanel message={message} />
          {isEditing ? null : <CommandsMenu controls={bot} hidden={hasText} />}
          <View style={styles.row} onTouchStart={() => keyboardSpace.current?.recordInputTouch()}>
            {isEditing || isRecording ? null : (
              <BotBarButtons controls={bot} hidden={hasText} onDismissKeyboard={dismissKeyboard} />
            )}
            <FormatMenu
              message={message}
              focused={focused && emojiSuggestions.length === 0}
              onFormat={format}
              dismissSystemMenu={() => input.current?.dismissSystemMenu?.()}
              releaseSystemMenu={() => input.current?.releaseSystemMenu?.()}
            >
              {hasEmojiPanel && !isRecording ? (
                <EmojiPanelButton isOpen={panel.isOpen} onPress={togglePanel} />
              ) : null}
            </FormatMenu>
            <RichTextInput
              ref={input}
              document={message}
              placeholder={placeholder}
              isCovered={isRecording}
              onFocusChange={trackFocus}
              onFormat={format}
              onSubmit={() => send()}
              onPasteFiles={(files) => void pasteFiles(view, files)}
            />
            {isEditing || isRecording ? null : (
              <ReplyKeyboardToggle controls={bot} onDismissKeyboard={dismissKeyboard} />
            )}
            {canAttach && !isRecording ? <ScheduledButton /> : null}
            {canAttach && !isRecording ? <AttachButtons message={message} /> : null}
            {isRecording ? <RecordingRow voice={voice} /> : null}
            <RightButton
              message={message}
              panel={panel}
              voice={voice}
              canRecord={canAttach}
              isEditing={isEditing}
              onSend={() => send()}
              onHold={canAttach ? openScheduleMenu : undefined}
            />
          </View>
        </View>
      </View>
      <KeyboardSpace
        ref={keyboardSpace}
        barHeight={barHeight}
        panelHeight={panelHeight}
        isInputFocused={focused}
        isPanelOpen={panel.isOpen}
        isKeyboardReplaced={isKeyboardReplaced}
        isExpanded={panel.isExpanded}
        onKeyboardHidden={() => input.current?.blur()}
        onReturn={() => panel.setExpanded(false)}
      >
        <EmojiPanel message={message} isExpanded={panel.isExpanded} onExpandedChange={panel.setExpanded} />
      </KeyboardSpace>
      {linkRange ? (
        <FormatLinkSheet
          message={message}
          range={linkRange}
          onClose={() => {
            setLinkRange(null);
            requestAnimationFrame(() => input.current?.focus());
          }}
        />
      ) : null}
    </View>
  );
}

interface RightButtonProps {
  message: ComposerDocument;
  panel: ReturnType<typeof useEmojiPanelState>;
  voice: VoiceRecorder;
  canRecord: boolean;
  isEditing: boolean;
  onSend(): void;
  /** Called when the send button is held. */
  onHold?(): void;
}

/** Sends the message. With nothing to send, it is the microphone, or resizes the emoji panel. */
function RightButton(props: RightButtonProps) {
  const { message, panel, voice, canRecord, isEditing, onSend, onHold } = props;
  const styles = useStyles();
  const isBlank = useSyncExternalStore(message.subscribe, () => message.isBlank);
  const isEmpty = !useChatState(hasFiles) && isBlank;
  const isRecording = useIsRecording(voice);
  if (useIsRecordingLocked(voice)) {
    return <SendRecordingButton onPress={() => void voice.stopRecording(/* send */ true)} />;
  }
  if (panel.isExpanded) {
    const collapse = () => {
      Keyboard.dismiss();
      panel.setExpanded(false);
    };
    return <RoundButton icon="chevron-down" label="Свернуть" onPress={collapse} />;
  }
  if (panel.isOpen && isEmpty && !isEditing) {
    return <RoundButton icon="chevron-up" label="Развернуть" onPress={() => panel.setExpanded(true)} />;
  }
  if (isRecording || (isEmpty && canRecord)) {
    return (
      <>
        {/* Reserves the space for the microphone, which is positioned above it. */}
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
      onHold={onHold}
    />
  );
}

/** Replaces the microphone and takes over its focus: otherwise typing would go into the hidden text field. */
function SendRecordingButton({ onPress }: { onPress(): void }) {
  const button = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => {
    if (isMouseDevice()) button.current?.focus();
  }, []);
  return <RoundButton ref={button} icon="check" label="Отправить" onPress={onPress} />;
}

interface RoundButtonProps {
  ref?: Ref<ComponentRef<typeof View>>;
  icon: GlyphName;
  label: string;
  disabled?: boolean;
  onPress(): void;
  onHold?(): void;
}

function RoundButton({ ref, icon, label, disabled, onPress, onHold }: RoundButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      ref={ref}
      {...keepFocusOnPress}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={[styles.round, styles.send, disabled && styles.disabled]}
      onPress={onPress}
      onLongPress={onHold}
      delayLongPress={HOLD_MS}
      {...rightClick(isMouseDevice() ? onHold : null)} // browsers also report a long press as a right click
    >
      <Feather name={icon} size={18} color={colors.onAccent} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  composer: { paddingHorizontal: 8, paddingTop: 6, paddingBottom: 8 },
  bar: {
    borderRadius: 22,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 4, padding: 4, paddingLeft: 8 },
  round: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: 18 },
  send: { backgroundColor: colors.accent },
  disabled: { opacity: 0.4 },
}));
