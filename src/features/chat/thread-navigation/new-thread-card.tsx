import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useShownBotThreads } from '../threads/bot-threads';
import { DashedRule } from './dashed-rule';

/** Displayed below the newest message if the next message to the bot starts a thread. */
export function NewThreadCard() {
  const styles = useStyles();
  const { colors } = useTheme();
  const isFirstThread = useShownBotThreads()?.topics.length === 0;
  return (
    <>
      {isFirstThread ? null : <DashedRule />}
      <View style={styles.card}>
        <View style={styles.icon}>
          <MaterialCommunityIcons name="chat-plus-outline" size={32} color={colors.accent} />
        </View>
        <Text style={styles.title}>Новая тема</Text>
        <Text style={styles.text}>Отправьте сообщение для начала нового обсуждения.</Text>
        <Feather name="chevron-down" size={18} color={colors.textSecondary} />
      </View>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  card: {
    alignSelf: 'center',
    alignItems: 'center',
    gap: 3,
    maxWidth: 300,
    marginTop: 10,
    marginBottom: 4,
    marginHorizontal: 12,
    paddingTop: 12,
    paddingBottom: 6,
    paddingHorizontal: 18,
    borderRadius: 16,
    backgroundColor: colors.surfaceElevated,
  },
  icon: {
    width: 64,
    height: 64,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 4,
    borderRadius: 32,
    backgroundColor: colors.fillSubtle,
  },
  title: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  text: { color: colors.textSecondary, fontSize: 13, lineHeight: 18, textAlign: 'center' },
}));
