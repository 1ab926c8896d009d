import { Feather, MaterialCommunityIcons } from '@expo/vector-icons';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { formatClockTime } from '@/messaging/people';
import type { MessageRow, ReadCursor } from '@/messaging/types';
import { useMessageStore } from '@/store/message-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { retryMessage } from '../actions/pending';
import { useChatState, useChatView } from '../contract';
import { type MessageReceipt, messageReceipt } from './receipt';

const NOBODY: Record<string, ReadCursor> = {};

interface MetaRowProps {
  row: MessageRow;
  ownSide: boolean;
  /** On a dark pill, where there is no bubble behind it. */
  floating?: boolean;
}

/** When a message was sent, and how far an own one got. */
export function MetaRow({ row, ownSide, floating }: MetaRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const color = floating ? 'rgba(255,255,255,0.9)' : ownSide ? colors.bubbleOwnMeta : colors.textSecondary;
  return (
    <View style={[styles.row, floating && styles.floating]}>
      <Text style={[styles.text, { color }]}>
        {row.editedAt ? 'изм. ' : ''}
        {formatClockTime(row.createdAt)}
      </Text>
      {row.isOwn && row.sendStatus === 'pending' ? (
        <ActivityIndicator
          size="small"
          color={color}
          style={styles.spinner}
          accessibilityLabel="Отправляется"
        />
      ) : null}
      {row.isOwn && row.sendStatus === 'delivered' ? <Receipt row={row} color={color} /> : null}
      {row.isOwn && row.sendStatus === 'failed' ? (
        <Pressable hitSlop={6} accessibilityRole="button" onPress={() => void retryMessage(view, row)}>
          <Text style={styles.retry}>Повторить</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

function Receipt({ row, color }: { row: MessageRow; color: string }) {
  const { chatId } = useChatView();
  const detail = useChatState((state) => state.detail);
  const cursors = useMessageStore((state) => state.readCursorsByConversation[chatId] ?? NOBODY);
  const receipt = messageReceipt(row, detail, cursors);
  return receipt ? <ReceiptSign receipt={receipt} color={color} /> : null;
}

function ReceiptSign({ receipt, color }: { receipt: MessageReceipt; color: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (receipt.kind === 'group') {
    if (receipt.readCount === 0) {
      return <Feather name="check" size={12} color={colors.receiptSent} accessibilityLabel="Отправлено" />;
    }
    return (
      <View style={styles.readers} accessible accessibilityLabel={`Прочитали: ${receipt.readCount}`}>
        <Feather name="eye" size={11} color={color} />
        <Text style={[styles.text, { color }]}>{receipt.readCount}</Text>
      </View>
    );
  }
  return receipt.read ? (
    <MaterialCommunityIcons
      name="check-all"
      size={15}
      color={colors.receiptReadFirst}
      accessibilityLabel="Прочитано"
    />
  ) : (
    <MaterialCommunityIcons
      name="check"
      size={15}
      color={colors.receiptSent}
      accessibilityLabel="Отправлено"
    />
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
  text: { fontSize: 10 },
  spinner: { width: 14, height: 14, transform: [{ scale: 0.6 }] },
  readers: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  retry: { color: colors.highlight, fontSize: 11, fontWeight: '700' },
}));
