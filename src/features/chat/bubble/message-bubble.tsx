import { Text, View } from 'react-native';
import { ownUserId } from '@/core/this-account';
import { attachmentPreviewText } from '@/model/message-content';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { toggleChecklistBox } from '../actions/check-box';
import { messageTextMark } from '../actions/selected-text';
import { type ChatView, useChatState, useChatView } from '../contract';
import { MessageText, type TextContext } from '../text/message-text';
import { stripQuoteRange } from '../text/quote-range';
import { replyQuote } from '../text/reply-quote';
import { useTextContext } from '../text/use-text-context';
import { BubbleButton } from './bubble-button';
import { useBubbleMaxWidth } from './bubble-width';
import { CommentsPill, hasCommentsPill } from './comments-pill';
import { emojiOnlyText } from './emoji-only';
import { MetaRow } from './meta-row';
import { ReactionRow } from './reaction-row';
import { wholeMessageReactions } from './reactions';
import { SenderLine } from './sender-line';

interface MessageBubbleProps {
  row: MessageRow;
  /** On the right, in the colours of the user's own messages. */
  ownSide: boolean;
  /** Whose name stands above it; null where that is plain. */
  senderId: string | null;
}

export function MessageBubble({ row, ownSide, senderId }: MessageBubbleProps) {
  const styles = useStyles();
  const maxWidth = useBubbleMaxWidth(senderId !== null);
  const emoji = emojiOnlyText(row);
  const reacted = wholeMessageReactions(row.reactions).length > 0;
  const commented = useHasComments(row);
  const meta = <MetaRow row={row} ownSide={ownSide} floating={emoji !== null} />;
  return (
    <View
      style={[
        styles.bubble,
        { maxWidth },
        emoji ? (ownSide ? styles.bareOwn : styles.bareOther) : ownSide ? styles.own : styles.other,
      ]}
    >
      {senderId ? <SenderLine senderId={senderId} /> : null}
      {row.forwardedFromSenderId ? (
        <ForwardedLabel senderId={row.forwardedFromSenderId} ownSide={ownSide} />
      ) : null}
      {emoji ? (
        <EmojiLine row={row} ownSide={ownSide} emoji={emoji} />
      ) : (
        <>
          <QuoteBlock row={row} ownSide={ownSide} />
          <BubbleText row={row} ownSide={ownSide} />
        </>
      )}
      {row.sendStatus === 'failed' && row.errorMessage ? (
        <Text style={[styles.sendError, emoji ? styles.floatingError : null]}>{row.errorMessage}</Text>
      ) : null}
      {reacted ? <ReactionRow row={row}>{meta}</ReactionRow> : meta}
      {commented ? <CommentsPill row={row} ownSide={ownSide} /> : null}
    </View>
  );
}

/** Large, without a bubble; what it answers stands beside it. */
function EmojiLine({ row, ownSide, emoji }: { row: MessageRow; ownSide: boolean; emoji: string }) {
  const styles = useStyles();
  const quote = (
    <View style={styles.chip}>
      <QuoteBlock row={row} ownSide={false} />
    </View>
  );
  return (
    <View style={styles.emojiLine}>
      {row.replyToMessageId && ownSide ? quote : null}
      <Text style={[styles.emoji, isMouseDevice() && styles.largeEmoji]}>{emoji}</Text>
      {row.replyToMessageId && !ownSide ? quote : null}
    </View>
  );
}

function useHasComments(row: MessageRow): boolean {
  return useChatState(({ detail }) => hasCommentsPill(row, detail));
}

const WAITS_FOR_KEY =
  '🔒 Ждём ключ шифрования\nКлюч к этому сообщению пока есть только у собеседника и на других ваших устройствах. Он придёт сам, когда кто-то из них будет в сети, пока этот чат открыт у вас. Затем сообщения расшифруются автоматически.';

/** Markup. What the bubble cannot draw yet is named in words. */
function displayText(row: MessageRow): string {
  if (row.decodeStatus === 'failed') return '⚠️ Не удалось расшифровать сообщение';
  if (row.decodeStatus === 'missing_session') return WAITS_FOR_KEY;
  const text = stripQuoteRange(row.renderText ?? '');
  const files = row.attachments.length > 0 ? row.attachments : row.pendingAttachments;
  if (files.length === 0) return text || '…';
  return [attachmentPreviewText(null, files), text].filter(Boolean).join('\n');
}

function BubbleText({ row, ownSide }: { row: MessageRow; ownSide: boolean }) {
  const view = useChatView();
  const { colors } = useTheme();
  const context: TextContext = {
    ...useTextContext(),
    onToggleCheck: row.isOwn && row.messageId ? (box) => void toggleChecklistBox(view, row, box) : undefined,
  };
  const color = ownSide ? colors.bubbleOwnText : colors.bubbleOtherText;
  return (
    <View {...messageTextMark(row)}>
      <MessageText
        text={displayText(row)}
        style={{ color, fontSize: 16, lineHeight: 21 }}
        context={context}
      />
    </View>
  );
}

function ForwardedLabel({ senderId, ownSide }: { senderId: string; ownSide: boolean }) {
  const styles = useStyles();
  const known = useChatState(({ people }) => people.names[senderId]);
  const name = senderId === ownUserId() ? 'Вы' : known;
  return (
    <Text style={[styles.forwarded, ownSide && styles.ownQuoteText]}>
      {name ? `Переслано от ${name}` : 'Переслано'}
    </Text>
  );
}

function QuoteBlock({ row, ownSide }: { row: MessageRow; ownSide: boolean }) {
  const styles = useStyles();
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const people = useChatState((state) => state.people);
  const answered = useAnswered(view, row.replyToMessageId);
  const quote = replyQuote(row, answered, detail, people);
  if (!quote) return null;
  const open = () => row.replyToMessageId && void view.timeline?.scrollToMessage(row.replyToMessageId);
  return (
    <BubbleButton
      accessibilityLabel={`Ответ на сообщение, ${quote.label}: ${quote.text}`}
      style={[styles.quote, ownSide && styles.ownQuote]}
      onPress={open}
    >
      <Text style={[styles.quoteLabel, ownSide && styles.ownQuoteText]} numberOfLines={1}>
        {quote.label}
      </Text>
      <Text style={[styles.quoteText, ownSide && styles.ownMeta]} numberOfLines={1}>
        {quote.text}
      </Text>
    </BubbleButton>
  );
}

function useAnswered(view: ChatView, messageId: string | null): MessageRow | undefined {
  return useMessageStore((state) =>
    messageId
      ? state.byConversation[view.chatId]?.rows.find((row) => row.messageId === messageId)
      : undefined,
  );
}

const useStyles = makeStyles((colors) => ({
  bubble: { flexShrink: 1 },
  own: {
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 16,
    borderBottomRightRadius: 4,
    backgroundColor: colors.bubbleOwn,
  },
  other: {
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 16,
    borderBottomLeftRadius: 4,
    backgroundColor: colors.bubbleOther,
  },
  bareOwn: { alignItems: 'flex-end' },
  bareOther: { alignItems: 'flex-start' },
  emojiLine: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 8 },
  emoji: { flexShrink: 1, fontSize: 48, lineHeight: 58 },
  largeEmoji: { fontSize: 96, lineHeight: 112 },
  chip: { flexShrink: 1, maxWidth: 190, borderRadius: 6, backgroundColor: colors.bubbleOther },
  forwarded: { marginBottom: 4, color: colors.accent, fontSize: 12, fontWeight: '600', fontStyle: 'italic' },
  quote: {
    marginBottom: 4,
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderLeftWidth: 3,
    borderLeftColor: colors.accent,
    borderRadius: 6,
    backgroundColor: colors.bubbleOtherQuoteFill,
  },
  ownQuote: { borderLeftColor: colors.bubbleOwnQuoteBar, backgroundColor: colors.bubbleOwnFill },
  quoteLabel: { color: colors.accent, fontSize: 12, fontWeight: '600' },
  quoteText: { color: colors.textSecondary, fontSize: 13 },
  ownQuoteText: { color: colors.bubbleOwnQuoteText },
  ownMeta: { color: colors.bubbleOwnMeta },
  sendError: { marginTop: 2, color: colors.highlight, fontSize: 12 },
  floatingError: {
    paddingHorizontal: 6,
    paddingVertical: 3,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
}));
