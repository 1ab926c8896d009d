import Feather from '@expo/vector-icons/Feather';
import { memo } from 'react';
import { Text, useWindowDimensions, View } from 'react-native';
import { isImageAttachment } from '@/model/contents/attachments';
import { parseMarkup } from '@/model/markup';
import { getSystemNoticeText } from '@/model/notices';
import { stripQuoteRange } from '@/model/quote-range';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import { useAuthStore } from '@/store/auth-store';
import { useFeedStore } from '@/store/feed-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { WideFeedGeometry } from '@/ui/wide-measures';
import { CardBody, type CardBodyProps } from './card-body';
import { CardFiles } from './card-files';
import { CardActions, CardReactions } from './card-footer';
import { getCardContentWidth, useCardFrame } from './card-frame';
import { CardHeader } from './card-header';
import { CardImages } from './card-images';
import { CardPoll } from './card-poll';

export interface FeedCardProps {
  item: FeedItem;
  /** Undefined while the store does not know it. The entry can then only be shared. */
  conversation: FeedSource | undefined;
  onReply(item: FeedItem): void;
  /** `y` is the position of the button in the window. */
  onPickReaction(item: FeedItem, y: number): void;
  /** Layout in wide windows. Without it, the card is as wide as the window. */
  wide?: Pick<WideFeedGeometry, 'columnWidth' | 'labels'>;
}

function getMarkup({ poll, systemNoticePayload, text }: FeedItem): string {
  if (poll) return ''; // the poll shows the question
  return systemNoticePayload ? getSystemNoticeText(systemNoticePayload) : stripQuoteRange(text ?? '');
}

const isReadable = ({ decodeStatus, systemNoticePayload }: FeedItem) =>
  decodeStatus === 'decoded' || decodeStatus === 'legacy_stub' || systemNoticePayload !== null;

/** One entry of the feed. Memoised: pass stable functions. */
export const FeedCard = memo(function FeedCard(props: FeedCardProps) {
  const { item, conversation, onReply, onPickReaction, wide } = props;
  const styles = useStyles();
  const frame = useCardFrame();
  const window = useWindowDimensions();
  const width = getCardContentWidth(wide?.columnWidth ?? window.width);
  const ownId = useAuthStore(({ user }) => user?.id ?? null);
  const isReplied = useFeedStore(({ repliedIds }) => item.messageId in repliedIds);
  const canInteract = item.kind !== 'system' && conversation !== undefined;

  const { poll, attachments } = item;
  const canRead = isReadable(item);
  // Users cannot react to notices, so the footer only shows reactions that a notice already has.
  const hasFooter = item.kind !== 'system' || item.reactions.length > 0;
  const files = attachments.filter((file) => !isImageAttachment(file));
  return (
    <View style={[frame.card, isReplied && styles.repliedCard]}>
      <CardHeader item={item} source={conversation} />
      {canRead ? null : <Text style={styles.unreadable}>Не удалось расшифровать сообщение</Text>}
      <CardContent
        messageId={item.messageId}
        conversationId={item.conversationId}
        text={canRead ? getMarkup(item) : ''}
        images={attachments.filter(isImageAttachment)}
        width={width}
      />
      {files.length > 0 ? <CardFiles files={files} senderId={item.senderId} width={width} /> : null}
      {poll ? <CardPoll item={item} poll={poll} ownId={ownId} disabled={!canInteract} /> : null}
      {isReplied ? <RepliedLabel /> : null}
      {hasFooter ? (
        <View style={styles.footer}>
          <CardReactions item={item} ownId={ownId} onPick={canInteract ? onPickReaction : null} />
          <CardActions
            item={item}
            source={conversation}
            ownId={ownId}
            hasLabels={wide?.labels ?? false}
            onReply={onReply}
          />
        </View>
      ) : null}
    </View>
  );
});

/** A separate component, so that the text is not parsed again when someone reacts. */
function CardContent({ text, ...content }: Omit<CardBodyProps, 'doc'> & { text: string }) {
  const doc = parseMarkup(text);
  if (doc.text) return <CardBody doc={doc} {...content} />;
  return content.images.length > 0 ? <CardImages {...content} /> : null;
}

function RepliedLabel() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.repliedLabel}>
      <Feather name="corner-up-left" size={13} color={colors.accent} />
      <Text style={styles.repliedLabelText}>Вы ответили</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  repliedCard: { borderColor: colors.accent },
  unreadable: { color: colors.textSecondary, fontSize: 15, lineHeight: 21 },
  repliedLabel: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  repliedLabelText: { color: colors.accent, fontSize: 12, lineHeight: 16 },
  footer: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between', gap: 12 },
}));
