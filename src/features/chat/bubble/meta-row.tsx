import Feather from '@expo/vector-icons/Feather';
import { ActivityIndicator, Text, View } from 'react-native';
import { formatClockTime } from '@/model/times';
import type { ReadCursor } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';
import { formatViewCount, useChannelViewsStore } from '@/store/channel-views-store';
import { useMessageStore } from '@/store/message-store';
import { hitArea } from '@/ui/hit-area';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { openMessageMenu } from '../actions/open-menu';
import { retryMessage } from '../actions/pending';
import { useChatState, useChatView } from '../chat-view';
import { getMessageReceipt, type MessageReceipt } from '../rows/receipt';
import { BubbleButton } from './bubble-button';

const NO_CURSORS: Record<string, ReadCursor> = {};
const OVERLAY_TEXT = 'rgba(255,255,255,0.9)';
const OVERLAY_TICK = '#8CC8FF';
const OVERLAY_SECOND_TICK = '#C9A8FF';

interface MetaRowProps {
  row: MessageRow;
  ownSide: boolean;
  /** Displayed on a dark pill, because there is no bubble behind it. */
  floating?: boolean;
}

/** Shows the time, the view count and, for the user's own messages, the delivery status. */
export function MetaRow({ row, ownSide, floating = false }: MetaRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const views = useChannelViewsStore((state) => state.viewsByMessageId[row.messageId ?? '']);
  const showsUploads = row.pendingAttachments.length > 0 && !row.poll;
  const comments = row.discussionCommentCount ?? 0;
  const colorInBubble = ownSide ? colors.bubbleOwnMeta : colors.textSecondary;
  const color = floating ? OVERLAY_TEXT : colorInBubble;
  return (
    <View style={[styles.row, floating && styles.floating, showsUploads && styles.beforeTick]}>
      {comments > 0 ? (
        <Count icon="message-circle" count={comments} label="Комментариев" color={color} />
      ) : null}
      {views === undefined ? null : <Count icon="eye" count={views} label="Просмотров" color={color} />}
      <Text style={[styles.text, { color }]}>
        {row.editedAt ? 'изм. ' : ''}
        {formatClockTime(row.createdAt)}
      </Text>
      {row.isOwn && !showsUploads ? <SendingIndicator row={row} color={color} /> : null}
      {row.isOwn && row.sendStatus === 'delivered' && views === undefined ? (
        <Receipt row={row} color={color} floating={floating} />
      ) : null}
      {row.isOwn && row.sendStatus === 'failed' ? (
        <BubbleButton {...hitArea(6)} onPress={() => void retryMessage(view, row)}>
          <Text style={[styles.retry, floating && styles.floatingRetry]}>Повторить</Text>
        </BubbleButton>
      ) : null}
    </View>
  );
}

/** The spinner means that the message is saved on this device and being sent. */
function SendingIndicator({ row: { sendStatus, sequence }, color }: { row: MessageRow; color: string }) {
  const styles = useStyles();
  // The server has the message; the tick appears once it has a sequence number.
  const awaitsSequence = sendStatus === 'delivered' && sequence === null;
  if (sendStatus === 'writing' || awaitsSequence) return <View style={styles.tickSpace} />;
  if (sendStatus !== 'pending') return null;
  return (
    <ActivityIndicator size="small" color={color} style={styles.spinner} accessibilityLabel="Отправляется" />
  );
}

interface CountProps {
  icon: 'message-circle' | 'eye';
  count: number;
  label: string;
  color: string;
}

function Count({ icon, count, label, color }: CountProps) {
  const styles = useStyles();
  return (
    <View style={styles.count} accessible accessibilityLabel={`${label}: ${count}`}>
      <Feather name={icon} size={11} color={color} />
      <Text style={[styles.text, { color }]}>{formatViewCount(count)}</Text>
    </View>
  );
}

interface ReceiptProps {
  row: MessageRow;
  color: string;
  floating: boolean;
}

function Receipt({ row, color, floating }: ReceiptProps) {
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const mentions = useChatState(({ people }) => people.mentions);
  const cursors = useMessageStore((state) => state.readCursorsByConversation[view.chatId] ?? NO_CURSORS);
  const receipt = getMessageReceipt(row, detail, cursors, mentions);
  if (!receipt) return null;
  if (receipt.kind === 'group' && cursors === NO_CURSORS) {
    // Reserves the space of the counts until the server has sent them.
    return (
      <View aria-hidden importantForAccessibility="no-hide-descendants">
        <Readers receipt={receipt} color="transparent" />
      </View>
    );
  }
  return (
    <BubbleButton
      {...hitArea(6)}
      // Announced as a status, not a button: the message menu has its own button.
      accessibilityRole="image"
      tabIndex={-1}
      accessibilityLabel={getReceiptLabel(receipt)}
      onPress={({ nativeEvent }) => openMessageMenu(view, row, nativeEvent)}
    >
      {receipt.kind === 'group' ? (
        <Readers receipt={receipt} color={color} />
      ) : (
        <Ticks read={receipt.read} floating={floating} />
      )}
    </BubbleButton>
  );
}

function getReceiptLabel(receipt: MessageReceipt): string {
  if (receipt.kind === 'group') return `Прочитали: ${receipt.readCount}`;
  return receipt.read ? 'Прочитано' : 'Отправлено';
}

/** Read counts of all members, and of those mentioned in the message. */
function Readers({ receipt, color }: { receipt: MessageReceipt & { kind: 'group' }; color: string }) {
  const styles = useStyles();
  const { mentionReadCount, readCount } = receipt;
  return (
    <View style={styles.readers}>
      {mentionReadCount === null ? null : (
        <View style={styles.count}>
          <MaterialCommunityIcons name="at" size={13} color={color} />
          <Text style={[styles.readerCount, { color }]}>{mentionReadCount}</Text>
        </View>
      )}
      <View style={styles.count}>
        <MaterialCommunityIcons name="eye-outline" size={13} color={color} />
        <Text style={[styles.readerCount, { color }]}>{readCount}</Text>
      </View>
    </View>
  );
}

/** One tick means sent, two mean read. */
function Ticks({ read, floating }: { read: boolean; floating: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const colorInBubble = read ? colors.receiptReadFirst : colors.receiptSent;
  return (
    <View style={read ? styles.twoTicks : styles.oneTick}>
      {read ? (
        <MaterialCommunityIcons
          name="check"
          size={15}
          color={floating ? OVERLAY_SECOND_TICK : colors.receiptReadSecond}
          style={styles.secondTick}
        />
      ) : null}
      <MaterialCommunityIcons name="check" size={15} color={floating ? OVERLAY_TICK : colorInBubble} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    alignSelf: 'flex-end',
    gap: 5,
    marginTop: 3,
  },
  floating: {
    marginTop: 2,
    paddingHorizontal: 6,
    paddingVertical: 3,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
  /** Reserves the height of the tick, so that the chat does not jump when it appears. */
  beforeTick: { minHeight: 15 },
  text: { fontSize: 10 },
  tickSpace: { width: 15, height: 15 },
  spinner: { width: 15, height: 15, transform: [{ scale: 0.6 }] },
  count: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  // As high as the spinner, even while the icon font of the ticks is loading.
  readers: { minHeight: 15, flexDirection: 'row', alignItems: 'center', gap: 6 },
  readerCount: { fontSize: 11, fontWeight: '600' },
  oneTick: { width: 15, height: 15 },
  twoTicks: { width: 20, height: 15 },
  secondTick: { position: 'absolute', left: 5 },
  floatingRetry: { color: '#FFD54F' },
  retry: { color: colors.highlight, fontSize: 11, fontWeight: '700' },
}));
