import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ChatWallpaper } from '@/ui/theme/wallpaper';

/** Previews two messages with the current settings. */
export function PreviewSection() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View>
      <SectionLabel>Предпросмотр</SectionLabel>
      <View style={styles.card}>
        <ChatWallpaper size={{ width: 608, height: 200 }} />
        <View style={[styles.bubble, styles.other]}>
          <View style={styles.quote}>
            <Text style={styles.quoteAuthor}>Алиса</Text>
            <Text style={styles.otherText}>Сегодня в семь? 🍕</Text>
          </View>
          <Text style={styles.otherText}>Заказать пиццу к приходу?</Text>
          <Text style={styles.otherTime}>18:42</Text>
        </View>
        <View style={[styles.bubble, styles.own]}>
          <Text style={styles.ownText}>Да, заказывай!</Text>
          <View style={styles.foot}>
            <View style={styles.reaction}>
              <Text style={styles.reactionText}>👍</Text>
            </View>
            <View style={styles.sent}>
              <Text style={styles.ownTime}>18:44</Text>
              <Feather name="check" size={14} color={colors.receiptSent} />
            </View>
          </View>
        </View>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  card: {
    height: 200,
    justifyContent: 'center',
    gap: 8,
    overflow: 'hidden',
    padding: 12,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 16,
    backgroundColor: colors.chatBackground,
    pointerEvents: 'none',
  },
  bubble: { maxWidth: '80%', gap: 4, paddingHorizontal: 12, paddingVertical: 8, borderRadius: 16 },
  other: { alignSelf: 'flex-start', borderBottomLeftRadius: 4, backgroundColor: colors.bubbleOther },
  own: { alignSelf: 'flex-end', borderBottomRightRadius: 4, backgroundColor: colors.bubbleOwn },
  quote: {
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderLeftWidth: 3,
    borderLeftColor: colors.accent,
    borderRadius: 6,
    backgroundColor: colors.bubbleOtherQuoteFill,
  },
  quoteAuthor: { color: colors.accent, fontSize: 13, fontWeight: '600' },
  otherText: { color: colors.bubbleOtherText, fontSize: 15, lineHeight: 20 },
  otherTime: { alignSelf: 'flex-end', color: colors.bubbleOtherMeta, fontSize: 11 },
  ownText: { color: colors.bubbleOwnText, fontSize: 15, lineHeight: 20 },
  foot: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 16 },
  reaction: { paddingHorizontal: 8, paddingVertical: 2, borderRadius: 12, backgroundColor: colors.accent },
  reactionText: { fontSize: 14 },
  sent: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  ownTime: { color: colors.bubbleOwnMeta, fontSize: 11 },
}));
