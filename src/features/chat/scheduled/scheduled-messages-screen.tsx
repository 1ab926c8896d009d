import { useLocalSearchParams } from 'expo-router';
import { type SetStateAction, useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, ScrollView, Text, type TextInputInstance, View } from 'react-native';
import { useTimezone } from '@/core/clock';
import { contextOfRecord } from '@/messaging/chat-context';
import { stripQuoteRange } from '@/model/quote-range';
import type { ConversationContext } from '@/model/types/timeline';
import { getLocalConversation } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { confirmAction } from '@/store/alert-store';
import { useBotThreadsStore } from '@/store/bot-threads-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { type ScheduledMessageEdit, scheduledDraftKeyFor, useDraftStore } from '@/store/draft-store';
import { topicKeyOf, useGroupTopicsStore } from '@/store/group-topics-store';
import type { ScheduledMessage } from '@/store/scheduled-rows';
import { type ScheduleResult, useScheduledMessageStore } from '@/store/scheduled-store';
import { toast } from '@/store/toast';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { useGoBack } from '@/ui/back-button';
import { LoadError } from '@/ui/loading-placeholder';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';
import { usePageQuery } from '@/ui/use-page-query';
import { ScheduleMessageSheet } from './schedule-message-sheet';
import { ScheduledBubble } from './scheduled-bubble';
import { ScheduledComposer } from './scheduled-composer';
import { buildItems } from './scheduled-items';

/** A repeating message disappears for a moment each time it is posted, which must not close the screen. */
const LEAVE_DELAY_MS = 1000;

const actions = useScheduledMessageStore.getState;
async function runAction(action: Promise<ScheduleResult>): Promise<boolean> {
  const { ok, error } = await action;
  if (error) toast(error);
  return ok;
}

export function ScheduledMessagesScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { chatId, discussions, ...params } = useLocalSearchParams<{
    chatId: string;
    discussions?: string;
    /** The thread the user came from; new messages go there. */
    threadId?: string;
  }>();
  const threadId = useExistingThread(chatId, params.threadId);
  const chat = useConversationContext(chatId);
  const timezone = useTimezone();
  const rows = useScheduledMessageStore((state) => state.byConversation[chatId]);
  const { loadError } = usePageQuery(
    chatId,
    async () => {
      await actions().loadForConversation(chatId);
      if (!actions().byConversation[chatId]) throw new Error('the scheduled messages could not be loaded');
    },
    'Нет соединения, попробуйте позже',
  );
  // Snapshots of the message from when its menu was opened.
  const [menuMessage, setMenuMessage] = useState<ScheduledMessage | null>(null);
  const [messageToReschedule, setMessageToReschedule] = useState<ScheduledMessage | null>(null);
  const edit = useDraftStore((state) => state.editsForLater[chatId]);
  const setEdit = (next: ScheduledMessageEdit | null) =>
    useDraftStore.getState().setScheduledEdit(chatId, next && { ...next, threadId });
  const draftKey = scheduledDraftKeyFor(chatId, threadId);
  const newText = useDraftStore((state) => state.draftsByConversation[draftKey] ?? '');
  const setNewText = (change: SetStateAction<string>) => {
    const { draftsByConversation, setDraft } = useDraftStore.getState();
    setDraft(draftKey, typeof change === 'string' ? change : change(draftsByConversation[draftKey] ?? ''));
  };
  const field = useRef<TextInputInstance>(null);
  useCloseWhenEmptied(rows, Boolean(edit?.text.trim() || newText.trim()));

  const saveEdit = async () => {
    if (!edit || !(await runAction(actions().editText(chat, edit.id, edit.text)))) return;
    // Text typed while the edit was being saved is kept.
    if (useDraftStore.getState().editsForLater[chatId] === edit) setEdit(null);
  };
  const getMenuItems = (message: ScheduledMessage): (ActionMenuItem | false)[] => {
    const { id, enableDiscussion } = message;
    const text = message.decodeStatus === 'decoded' ? stripQuoteRange(message.renderText) : '';
    return [
      {
        icon: 'send',
        label: 'Отправить сейчас',
        onPress: () => void runAction(actions().sendNow(chatId, id)),
      },
      {
        icon: 'edit-2',
        label: 'Редактировать',
        onPress() {
          setEdit({ id, text, before: text });
          field.current?.focus();
        },
      },
      { icon: 'clock', label: 'Изменить время', onPress: () => setMessageToReschedule(message) },
      discussions === '1' && {
        icon: 'message-circle',
        label: enableDiscussion ? 'Выключить комментарии' : 'Включить комментарии',
        onPress: () => void runAction(actions().setDiscussion(chat, id, !enableDiscussion)),
      },
      {
        icon: 'trash-2',
        label: 'Удалить',
        destructive: true,
        onPress: () =>
          confirmAction('Удалить сообщение?', undefined, 'Удалить', async () => {
            if ((await runAction(actions().cancel(chatId, id))) && edit?.id === id) setEdit(null);
          }),
      },
    ];
  };

  return (
    <View style={styles.screen}>
      <ChatWallpaper />
      <PhoneScreenHeader title="Отложенная отправка" />
      {rows || loadError.failure ? (
        <>
          {rows ? (
            <ScheduledList key={timezone} rows={rows} onOpenMenu={setMenuMessage} />
          ) : (
            <View style={styles.centre}>
              <LoadError {...loadError} style={styles.missing} />
            </View>
          )}
          <ScheduledComposer
            ref={field}
            chat={chat}
            threadId={threadId}
            newText={newText}
            onNewTextChange={setNewText}
            editedText={edit?.text ?? null}
            onEditedTextChange={(text) => edit && setEdit({ ...edit, text })}
            onCancelEdit={() => setEdit(null)}
            onSaveEdit={saveEdit}
            onFailed={toast}
          />
        </>
      ) : (
        <View style={styles.centre}>
          <ActivityIndicator color={colors.accent} />
        </View>
      )}
      {menuMessage ? (
        <ActionMenu items={getMenuItems(menuMessage)} onClose={() => setMenuMessage(null)} />
      ) : null}
      {messageToReschedule ? (
        <ScheduleMessageSheet
          title="Изменить время"
          initialDate={messageToReschedule.scheduledAt ? new Date(messageToReschedule.scheduledAt) : null}
          initialRepeat={getRepeat(messageToReschedule)}
          onCancel={() => setMessageToReschedule(null)}
          onConfirm={(moment, repeat) => {
            setMessageToReschedule(null);
            void runAction(actions().reschedule(chat, messageToReschedule.id, moment, repeat));
          }}
        />
      ) : null}
    </View>
  );
}

interface ScheduledListProps {
  rows: readonly ScheduledMessage[];
  onOpenMenu(message: ScheduledMessage): void;
}

function ScheduledList({ rows, onOpenMenu }: ScheduledListProps) {
  const styles = useStyles();
  if (rows.length === 0) {
    return (
      <View style={styles.centre}>
        <Text style={styles.pill}>Здесь пока пусто</Text>
      </View>
    );
  }
  return (
    <ScrollView style={styles.list} contentContainerStyle={styles.listContent}>
      {buildItems(rows).map((item) =>
        item.kind === 'separator' ? (
          <Text key={item.key} style={styles.pill} accessibilityRole="header">
            {item.label}
          </Text>
        ) : (
          <ScheduledBubble key={item.key} message={item.row} onOpenMenu={() => onOpenMenu(item.row)} />
        ),
      )}
    </ScrollView>
  );
}

/** Returns the thread, or the general one if its topic was deleted meanwhile. */
function useExistingThread(chatId: string, threadId: string | undefined): string | undefined {
  const topics = useGroupTopicsStore(({ byChat }) => byChat[chatId]);
  const botThreads = useBotThreadsStore(({ byChat }) => byChat[chatId]);
  const threads = topics ?? botThreads;
  return threads ? (topicKeyOf(threadId, threads) ?? undefined) : threadId;
}

/** Returns the chat from the chat list, or from storage: archived chats are not listed. */
function useConversationContext(chatId: string): ConversationContext {
  const listed = useConversationListStore((state) =>
    state.conversations.find((conversation) => conversation.conversationId === chatId),
  );
  const [stored, setStored] = useState<LocalConversationRecord | null>(null);
  useEffect(() => {
    // If it cannot be read, the default below may be wrong, but the server checks the key of each message.
    getLocalConversation(chatId).then(setStored, () => {});
  }, [chatId]);
  const record = listed ?? stored;
  return record
    ? contextOfRecord(record)
    : { conversationId: chatId, conversationType: 'direct', groupStateVersion: null, peerUserId: null };
}

/** Leaves the screen after the last message was removed, unless the user is writing. */
function useCloseWhenEmptied(rows: readonly ScheduledMessage[] | undefined, isWriting: boolean) {
  const hadMessages = useRef(false);
  const goBack = useGoBack();
  const leave = useEffectEvent(() => {
    hadMessages.current = false;
    if (!isWriting) goBack();
  });
  const hasMessages = Boolean(rows?.length);
  useEffect(() => {
    if (hasMessages) {
      hadMessages.current = true;
      return;
    }
    if (!hadMessages.current) return;
    const timer = setTimeout(() => leave(), LEAVE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [hasMessages]);
}

function getRepeat({ repeatEvery, repeatUnit, repeatCount }: ScheduledMessage) {
  if (!repeatEvery || !repeatUnit) return null;
  return { every: repeatEvery, unit: repeatUnit, count: repeatCount ?? undefined };
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.chatBackground },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  missing: { padding: 16, borderRadius: 16, backgroundColor: colors.surfaceElevated },
  list: { flex: 1 },
  listContent: {
    flexGrow: 1,
    justifyContent: 'flex-end',
    gap: 6,
    padding: 12,
  },
  pill: {
    alignSelf: 'center',
    overflow: 'hidden',
    marginVertical: 6,
    paddingHorizontal: 12,
    paddingVertical: 5,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
    color: colors.textSecondary,
    fontSize: 12,
    fontWeight: '600',
  },
}));
