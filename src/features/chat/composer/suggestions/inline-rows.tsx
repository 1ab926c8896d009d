import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { Text, View } from 'react-native';
import { safeImageUri } from '@/model/safe-image-uri';
import type { InlineResult } from '@/model/types/bots';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatView } from '../../chat-view';
import type { ComposerDocument } from '../composer-document';
import { handleSendInline, useInlineBot } from './inline-bot';
import type { SuggestionRow } from './suggestion-row';

/** Suggests the results of the bot whose name starts the message. */
export function useInlineRows(message: ComposerDocument): SuggestionRow[] {
  const view = useChatView();
  const state = useInlineBot(message);
  const { bot, query, results } = state;
  if (!bot) return [];
  if (results.length === 0) {
    const needsHint = query.trim() === '' && bot.placeholder !== '';
    return needsHint ? [{ key: 'hint', render: () => <Hint text={bot.placeholder} /> }] : [];
  }
  return results.map((result) => ({
    key: result.id,
    render: () => <Result {...result} />,
    onChoose: () => {
      handleSendInline(view, state, result);
      message.replace('');
    },
  }));
}

function Hint({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <Text style={styles.hint} numberOfLines={1}>
      {text}
    </Text>
  );
}

function Result({ title, description, thumbnailUrl }: InlineResult) {
  const styles = useStyles();
  const { colors } = useTheme();
  const thumbnail = safeImageUri(thumbnailUrl);
  return (
    <>
      {thumbnail ? (
        <Image source={thumbnail} style={styles.thumbnail} contentFit="cover" accessible={false} />
      ) : (
        <View style={[styles.thumbnail, styles.noThumbnail]}>
          <Feather name="file-text" size={18} color={colors.textSecondary} />
        </View>
      )}
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {title}
        </Text>
        {description ? (
          <Text style={styles.description} numberOfLines={1}>
            {description}
          </Text>
        ) : null}
      </View>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  hint: { flex: 1, color: colors.textSecondary, fontSize: 14 },
  thumbnail: { width: 36, height: 36, borderRadius: 8 },
  noThumbnail: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.fillSubtle },
  texts: { flex: 1, minWidth: 0 },
  title: { color: colors.text, fontSize: 15 },
  description: { color: colors.textSecondary, fontSize: 13 },
}));
