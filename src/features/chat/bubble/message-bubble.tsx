import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { ownUserId } from '@/core/current-account';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { goToMessage } from '../actions/go-to-message';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { LinkCard } from '../link-cards/link-card';
import { wholeMessageReactions } from '../rows/reactions';
import { getReplyQuote } from '../rows/reply-quote';
import { BubbleButton } from './bubble-button';
import { getMediaWidth, useBubbleMaxWidth } from './bubble-width';
import { CommentsPill, hasCommentsPill } from './comments-pill';
import type { MessageRenderer } from './message-renderer';
import { MetaRow } from './meta-row';
import { ReactionRow } from './reaction-row';
import { SenderLine } from './sender-line';
import { hasViaLabel, ViaBotLabel } from './via-bot-label';

interface MessageBubbleProps {
  row: MessageRow;
  content: MessageRenderer;
  /** On the right, in the colours of the user's own messages. */
  ownSide: boolean;
  /** Whose name is displayed above the message; null where that is obvious. */
  senderId: string | null;
}

export function MessageBubble({ row, content, ownSide, senderId }: MessageBubbleProps) {
  const styles = useStyles();
  const maxWidth = useBubbleMaxWidth(senderId !== null);
  const isBare = content.isBare?.(row) ?? false;
  const shape = content.shape?.(row) ?? {};
  const body = <content.Body row={row} ownSide={ownSide} hasAvatar={senderId !== null} />;
  const hasReactions = wholeMessageReactions(row).length > 0;
  const hasComments = useChatState(({ detail }) => hasCommentsPill(row, detail));
  const [ownStyle, otherStyle] = isBare ? [styles.bareOwn, styles.bareOther] : [styles.own, styles.other];
  const meta = shape.hasTimeOverlay ? null : <MetaRow row={row} ownSide={ownSide} floating={isBare} />;
  return (
    <View
      style={[
        styles.bubble,
        shape.isUnlimited ? null : { maxWidth },
        shape.isMediaWide && { width: getMediaWidth(maxWidth) },
        shape.isWide && { width: maxWidth },
        ownSide ? ownStyle : otherStyle,
      ]}
    >
      {senderId ? <SenderLine senderId={senderId} floating={shape.hasSenderOverlay} /> : null}
      {row.forwardedFromSenderId ? (
        <ForwardedLabel senderId={row.forwardedFromSenderId} ownSide={ownSide} />
      ) : null}
      {hasViaLabel(row) ? <ViaBotLabel row={row} ownSide={ownSide} /> : null}
      {isBare ? (
        <BareLine row={row} ownSide={ownSide}>
          {body}
        </BareLine>
      ) : (
        <>
          {hasQuote(row) ? <QuoteBlock row={row} ownSide={ownSide} /> : null}
          {body}
          <LinkCard text={row.renderText ?? ''} ownSide={ownSide} />
        </>
      )}
      {row.sendStatus === 'failed' && row.errorMessage ? (
        <Text style={[styles.sendError, isBare && styles.floatingError]}>{row.errorMessage}</Text>
      ) : null}
      {hasReactions ? <ReactionRow row={row}>{meta}</ReactionRow> : meta}
      {hasComments ? <CommentsPill row={row} ownSide={ownSide} /> : null}
    </View>
  );
}

/** A message without a bubble, with the quoted message beside it. */
function BareLine({ row, ownSide, children }: { row: MessageRow; ownSide: boolean; children: ReactNode }) {
  const styles = useStyles();
  const quote = hasQuote(row) ? (
    <View style={styles.chip}>
      <QuoteBlock row={row} ownSide={false} />
    </View>
  ) : null;
  return (
    <View style={styles.bareLine}>
      {ownSide ? quote : null}
      {children}
      {ownSide ? null : quote}
    </View>
  );
}

function ForwardedLabel({ senderId, ownSide }: { senderId: string; ownSide: boolean }) {
  const styles = useStyles();
  const senderName = useChatState(({ people }) => people.names[senderId]);
  const name = senderId === ownUserId() ? 'Вас' : senderName;
  return (
    <Text style={[styles.forwarded, ownSide && styles.ownQuoteText]}>
      {name ? `Переслано от ${name}` : 'Переслано'}
    </Text>
  );
}

const hasQuote = (row: MessageRow) => Boolean(row.replyToMessageId || row.feedQuote);

function QuoteBlock({ row, ownSide }: { row: MessageRow; ownSide: boolean }) {
  const styles = useStyles();
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const people = useChatState((state) => state.people);
  const original = useOriginalMessage(view, row.replyToMessageId);
  const quote = getReplyQuote(row, original, detail, people);
  const open = () => row.replyToMessageId && goToMessage(view, row.replyToMessageId);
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

function useOriginalMessage(view: ChatView, messageId: string | null): MessageRow | undefined {
  const fetchedRow = useChatState(({ replyOriginals }) =>
    messageId ? replyOriginals[messageId] : undefined,
  );
  const loadedRow = useMessageStore((state) =>
    messageId
      ? state.byConversation[view.chatId]?.rows.find((row) => row.messageId === messageId)
      : undefined,
  );
  return loadedRow ?? fetchedRow;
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
  bareLine: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 8 },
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
    color: '#FFD54F',
    paddingHorizontal: 6,
    paddingVertical: 3,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
}));
