import { type RefObject, useState } from 'react';
import { Text, TextInput, type TextInputInstance, View } from 'react-native';
import { useStore } from 'zustand';
import { ownUserId } from '@/core/current-account';
import { ComposerHeader } from '@/features/chat/composer/composer-header';
import { createMentionRows } from '@/features/chat/composer/suggestions/create-mention-rows';
import { SuggestionList } from '@/features/chat/composer/suggestions/suggestion-list';
import { findMentionAtEnd } from '@/features/chat/composer/suggestions/typed-text';
import { getDisplayName } from '@/model/people';
import { findTextChange } from '@/model/rich-text-editing';
import type { FeedItem } from '@/model/types/feed';
import { useContactsStore } from '@/store/contacts-store';
import { useFeedStore } from '@/store/feed-store';
import { INPUT_LINE_HEIGHT } from '@/ui/auto-grow-height';
import { useAutoGrowInput } from '@/ui/auto-grow-input';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { type FeedReplyRoute, feedReplyRoute, feedSnippet } from '../actions/item-actions';
import { openAttachMenu } from './attach-menu';
import { usePostAudience } from './audience';
import { ControlButton, RecordingRow, SendButton } from './control-buttons';
import { getFeedDraft, hasContent, useFeedDraftStore } from './feed-draft-store';
import { useMentionableUsers } from './mentions';
import { PostAttachments } from './post-attachments';
import { openWindow, recordVoice, voice } from './recording';
import { sendDraft } from './send-draft';

const INPUT_MAX_HEIGHT = 140;

interface ComposerBodyProps {
  input: RefObject<TextInputInstance | null>;
  /** The entry being replied to; null when writing a post. */
  target: FeedItem | null;
  isShown: boolean;
  isInline?: boolean;
  onClose(): void;
}

export function ComposerBody({ input, target, isShown, isInline = false, onClose }: ComposerBodyProps) {
  const styles = useStyles();
  const drafts = useFeedDraftStore((state) => state.drafts);
  const staged = useFeedDraftStore((state) => state.staged);
  const poll = useFeedDraftStore((state) => state.poll);
  const draft = getFeedDraft(target, { drafts, staged, poll });
  const isSending = useFeedDraftStore(({ sending }) => draft.key in sending);
  const isRecording = useStore(voice.store, (state) => state.isRecording) && !target;
  const isFilled = hasContent(draft);
  const showsAudience = !target && (!isInline || isFilled);
  /** An empty post has buttons for recording video and voice messages instead. */
  const showsSendButton = target !== null || isFilled || isSending;
  const field = useComposerInput(draft.key, draft.text, target, isShown, isInline);
  return (
    <View style={styles.body}>
      <SuggestionList rows={field.suggestions} style={styles.suggestions} />
      {showsAudience ? <AudienceLine /> : null}
      {target ? null : <PostAttachments />}
      <View style={styles.box}>
        {target ? <ReplyQuote target={target} onClose={onClose} /> : null}
        <View style={styles.row}>
          {isRecording ? (
            <RecordingRow />
          ) : (
            <>
              {target ? null : <ControlButton icon="paperclip" label="Прикрепить" onPress={openAttachMenu} />}
              <ComposerInput input={input} field={field} text={draft.text} target={target} />
              {showsSendButton ? (
                <SendButton
                  isSending={isSending}
                  disabled={isSending || !isFilled}
                  onPress={() => void sendDraft(target)}
                />
              ) : (
                <>
                  <ControlButton
                    icon="camera"
                    label="Записать видеосообщение"
                    onPress={() => openWindow('video-note')}
                  />
                  <ControlButton
                    icon="mic"
                    label="Записать голосовое сообщение"
                    onPress={() => void recordVoice()}
                  />
                </>
              )}
            </>
          )}
        </View>
      </View>
    </View>
  );
}

function AudienceLine() {
  const styles = useStyles();
  return (
    <Text style={styles.audience} numberOfLines={1}>
      {usePostAudience().description}
    </Text>
  );
}

function ReplyQuote({ target, onClose }: { target: FeedItem; onClose(): void }) {
  const author = useFeedStore(({ users }) => users[target.senderId ?? '']);
  return (
    <ComposerHeader
      icon="corner-up-left"
      title={author ? getDisplayName(author) : 'Пост'}
      text={feedSnippet(target) || 'Сообщение'}
      closeLabel="Не отвечать"
      onClose={onClose}
    />
  );
}

interface Selection {
  start: number;
  end: number;
}

type Field = ReturnType<typeof useComposerInput>;

/** Manages the text field: its text and caret, and suggestions for an "@" mention. */
function useComposerInput(
  draftKey: string,
  text: string,
  target: FeedItem | null,
  isShown: boolean,
  isInline: boolean,
) {
  const [selection, setSelection] = useState<Selection>({ start: 0, end: 0 });
  /** Set only after inserting a suggestion: while the user types, the reported selection lags behind. */
  const [caret, setCaret] = useState<Selection>();
  const [isFocused, setFocused] = useState(false);
  const isInUse = isInline ? isShown && isFocused : isShown; // the inline composer is always open
  const mentionableUsers = useMentionableUsers(target, isInUse);
  const contactsById = useContactsStore((state) => state.contactsById);
  const write = (newText: string) => useFeedDraftStore.getState().write(draftKey, newText);
  const changeText = (newText: string) => {
    const { newEnd: newCaret } = findTextChange(text, newText, selection.start);
    // Not every text change is followed by a selection event.
    setSelection({ start: newCaret, end: newCaret });
    setCaret(undefined);
    write(newText);
  };
  const query = isShown ? findMentionAtEnd(text.slice(0, selection.start)) : null;
  const insertMention = (mention: string) => {
    const mentionStart = text.slice(0, selection.start).lastIndexOf('@');
    if (mentionStart < 0) return;
    const textBefore = text.slice(0, mentionStart) + mention;
    write(textBefore + text.slice(selection.start));
    const caretAfterMention = { start: textBefore.length, end: textBefore.length };
    setSelection(caretAfterMention);
    setCaret(caretAfterMention);
  };
  const suggestions =
    query === null ? [] : createMentionRows(query, mentionableUsers, contactsById, insertMention);
  return { changeText, caret, select: setSelection, setFocused, suggestions };
}

const PLACEHOLDERS: Record<FeedReplyRoute, string> = {
  comments: 'Комментарий…',
  author: 'Ответить лично…',
  conversation: 'Сообщение',
};

function usePlaceholder(target: FeedItem | null): string {
  const source = useFeedStore(({ conversations }) => conversations[target?.conversationId ?? '']);
  if (!target) return 'Что нового?';
  return PLACEHOLDERS[feedReplyRoute(target, source, ownUserId()) ?? 'conversation'];
}

interface ComposerInputProps extends Pick<ComposerBodyProps, 'input' | 'target'> {
  field: Field;
  text: string;
}

function ComposerInput({ input, field, text, target }: ComposerInputProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const placeholder = usePlaceholder(target);
  const { ref, style, onContentSizeChange } = useAutoGrowInput(text, 1, INPUT_MAX_HEIGHT / INPUT_LINE_HEIGHT);
  return (
    <TextInput
      ref={(element) => {
        ref.current = element;
        input.current = element;
      }}
      multiline
      value={text}
      selection={field.caret}
      placeholder={placeholder}
      placeholderTextColor={colors.textSecondary}
      accessibilityLabel={placeholder}
      style={[styles.input, style, styles.inputHeight]}
      onChangeText={field.changeText}
      onSelectionChange={({ nativeEvent }) => field.select(nativeEvent.selection)}
      onContentSizeChange={onContentSizeChange}
      onFocus={() => field.setFocused(true)}
      onBlur={() => field.setFocused(false)}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  body: { gap: 8 },
  suggestions: { maxHeight: 190 },
  audience: { paddingHorizontal: 6, color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
  box: {
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 22,
    backgroundColor: colors.surfaceElevated,
  },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 2, padding: 4 },
  input: {
    flex: 1,
    minWidth: 0,
    paddingHorizontal: 8,
    paddingVertical: 7,
    color: colors.text,
    fontSize: 15,
    lineHeight: INPUT_LINE_HEIGHT,
    outlineWidth: 0,
  },
  inputHeight: { minHeight: 36, maxHeight: INPUT_MAX_HEIGHT },
}));
