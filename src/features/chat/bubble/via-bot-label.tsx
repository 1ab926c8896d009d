import { Text } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';
import { appAlert } from '@/store/alert-store';
import { useBotInfo } from '@/store/bot-store';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { openProfile } from '../text/open-link';
import { BubbleButton } from './bubble-button';

const isFromAssistant = ({ viaBotKind }: MessageRow) => viaBotKind === 'secretary';

const formatBotName = (username: string | undefined) => (username ? `@${username}` : 'бота');

export const hasViaLabel = (row: MessageRow) => Boolean(row.viaBotUserId) && !isFromAssistant(row);

/** Returns whether an assistant replied on the user's behalf. Only that user sees it. */
export const hasAssistantCaption = (row: MessageRow) =>
  Boolean(row.viaBotUserId) && isFromAssistant(row) && row.isOwn;

/** Names the bot that provided the message as an inline result. */
export function ViaBotLabel({ row, ownSide }: { row: MessageRow; ownSide: boolean }) {
  const styles = useStyles();
  const bot = useBotInfo(row.viaBotUserId, true);
  return <Text style={[styles.via, ownSide && styles.ownVia]}>via {formatBotName(bot?.username)}</Text>;
}

export function AssistantCaption({ row: { viaBotUserId } }: { row: MessageRow }) {
  const styles = useStyles();
  const bot = useBotInfo(viaBotUserId, true);
  const open = () => {
    if (bot && viaBotUserId) {
      openProfile(viaBotUserId);
    } else {
      appAlert('Доступ ограничен', 'Доступ к боту ограничен его владельцем.');
    }
  };
  return (
    <BubbleButton {...hitArea(6)} accessibilityRole="link" style={styles.captionButton} onPress={open}>
      <Text style={styles.caption}>
        Ответил бот <Text style={styles.name}>{formatBotName(bot?.username)}</Text>
      </Text>
    </BubbleButton>
  );
}

const useStyles = makeStyles((colors) => ({
  via: { marginBottom: 4, color: colors.accent, fontSize: 12, fontWeight: '600', fontStyle: 'italic' },
  ownVia: { color: colors.bubbleOwnQuoteText },
  captionButton: { alignSelf: 'flex-end', marginTop: 2, marginRight: 4 },
  caption: { color: colors.textSecondary, fontSize: 12, fontWeight: '500' },
  name: { textDecorationLine: 'underline' },
}));
