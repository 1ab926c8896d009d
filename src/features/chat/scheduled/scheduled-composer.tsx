import Feather from '@expo/vector-icons/Feather';
import { type Dispatch, type Ref, type SetStateAction, useImperativeHandle, useState } from 'react';
import { Keyboard, Pressable, TextInput, type TextInputInstance, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { ConversationContext } from '@/model/types/timeline';
import { useAutoGrowInput } from '@/ui/auto-grow-input';
import { useBackPress } from '@/ui/back-press';
import { useHasLeftScreen } from '@/ui/cover';
import { IconButton } from '@/ui/icon-button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { lazyComponent } from '@/ui/lazy-component';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { KeyboardSpace, usePanelHeight } from '../keyboard/keyboard-space';
import { SendLater } from './send-later';

const EmojiPicker = lazyComponent(() =>
  import('@/features/emoji/panel/emoji-picker').then((file) => file.EmojiPicker),
);

interface ScheduledComposerProps {
  ref: Ref<TextInputInstance>;
  chat: ConversationContext;
  threadId: string | undefined;
  newText: string;
  onNewTextChange: Dispatch<SetStateAction<string>>;
  /** The text of the message being edited; null while a new one is written. */
  editedText: string | null;
  onEditedTextChange(text: string): void;
  onCancelEdit(): void;
  onSaveEdit(): Promise<unknown>;
  onFailed(error: string): void;
}

/** Writes new scheduled messages and edits existing ones. Never sends anything immediately. */
export function ScheduledComposer(props: ScheduledComposerProps) {
  const {
    chat,
    threadId,
    newText,
    onNewTextChange,
    editedText,
    onEditedTextChange,
    onCancelEdit,
    onSaveEdit,
    onFailed,
  } = props;
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  const [isBusy, setBusy] = useState(false);
  const [isChoosingTime, setChoosingTime] = useState(false);
  const [isPanelOpen, setPanelOpen] = useState(false);
  const [isFocused, setFocused] = useState(false);
  const [barHeight, setBarHeight] = useState(0);
  const panelHeight = usePanelHeight();
  const { bottom } = useSafeAreaInsets();
  const isEditing = editedText !== null;
  const text = editedText ?? newText;
  const setText = isEditing ? onEditedTextChange : onNewTextChange;
  const field = useAutoGrowInput(text, /* minLines */ 1, /* maxLines */ 5);
  const isDisabled = isBusy || text.trim() === '';
  useImperativeHandle(props.ref, () => field.ref.current!);
  const hasLeftScreen = useHasLeftScreen();
  useBackPress(isPanelOpen && !hasLeftScreen, () => {
    setPanelOpen(false);
    if (isMouseDevice()) field.ref.current?.focus(); // otherwise, the panel's button would keep the focus
  });

  const togglePanel = () => {
    setPanelOpen(!isPanelOpen);
    if (isPanelOpen) field.ref.current?.focus();
    else Keyboard.dismiss();
  };
  const submit = async () => {
    if (!isEditing) {
      Keyboard.dismiss();
      return setChoosingTime(true);
    }
    setBusy(true);
    await onSaveEdit();
    setBusy(false);
  };

  return (
    <>
      <View style={styles.composer} onLayout={({ nativeEvent }) => setBarHeight(nativeEvent.layout.height)}>
        <View style={styles.bar}>
          <Pressable
            style={styles.round}
            onPress={togglePanel}
            accessibilityRole="button"
            accessibilityLabel={isPanelOpen ? 'Клавиатура' : 'Эмодзи'}
            aria-expanded={isPanelOpen}
          >
            {isPanelOpen ? (
              <MaterialCommunityIcons name="format-text" size={22} color={colors.textSecondary} />
            ) : (
              <Feather name="smile" size={22} color={colors.textSecondary} />
            )}
          </Pressable>
          <TextInput
            ref={field.ref}
            onContentSizeChange={field.onContentSizeChange}
            style={[styles.field, field.style]}
            value={text}
            onChangeText={setText}
            onFocus={() => {
              setFocused(true);
              setPanelOpen(false);
            }}
            onBlur={() => setFocused(false)}
            multiline
            placeholder="Сообщение"
            placeholderTextColor={colors.textSecondary}
            keyboardAppearance={scheme}
            accessibilityLabel="Сообщение"
          />
          {isEditing ? (
            <IconButton
              icon="x"
              color={colors.textSecondary}
              backgroundSize={36}
              onPress={onCancelEdit}
              label="Отменить изменение"
            />
          ) : null}
          <IconButton
            icon={isEditing ? 'check' : 'clock'}
            size={18}
            color={colors.onAccent}
            backgroundSize={36}
            backgroundColor={colors.accent}
            disabled={isDisabled}
            onPress={() => void submit()}
            label={isEditing ? 'Сохранить' : 'Отложить сообщение'}
          />
        </View>
      </View>
      <KeyboardSpace
        barHeight={barHeight}
        panelHeight={panelHeight}
        isInputFocused={isFocused}
        isPanelOpen={isPanelOpen}
        isExpanded={false}
        onKeyboardHidden={() => field.ref.current?.blur()}
        onReturn={() => {}}
      >
        <EmojiPicker onSelect={(emoji) => setText(text + emoji)} />
      </KeyboardSpace>
      {isChoosingTime ? (
        <SendLater
          chat={chat}
          text={newText}
          target={{ threadId }}
          title="Отложить сообщение"
          composerHeight={barHeight + (isPanelOpen ? panelHeight : bottom)}
          onScheduled={() => onNewTextChange((current) => (current === newText ? '' : current))}
          onFailed={onFailed}
          onClose={() => setChoosingTime(false)}
        />
      ) : null}
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  composer: { paddingHorizontal: 8, paddingTop: 6, paddingBottom: 8 },
  bar: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: 4,
    padding: 4,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 22,
    backgroundColor: colors.surfaceElevated,
  },
  round: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: 18 },
  field: {
    flex: 1,
    minWidth: 0,
    marginVertical: 2,
    paddingHorizontal: 4,
    paddingVertical: 5,
    color: colors.text,
    fontSize: 16,
    lineHeight: 22,
    outlineWidth: 0,
  },
}));
