import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { getAvatarColor } from '@/model/people';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { ModalCard } from '@/ui/modal-card';
import { makeStyles } from '@/ui/theme/make-styles';
import { useMiniAppConsentStore } from './consent';
import { openPage, openTerms } from './web-pages';

/** Asks for consent before the first mini app opens. */
export function MiniAppConsentDialog() {
  const styles = useStyles();
  const request = useMiniAppConsentStore((state) => state.request);
  if (!request) return null;
  const { botUserId, botName, botAvatarUri, privacyPolicyUrl, resolve } = request;
  const openBot = () => {
    resolve(false);
    router.push({ pathname: '/profile/[userId]', params: { userId: botUserId } });
  };
  return (
    <ModalCard style={styles.card} onRequestClose={() => resolve(false)}>
      <View style={styles.head}>
        <Avatar botBadge size={48} name={botName} color={getAvatarColor(botUserId)} uri={botAvatarUri} />
        <View style={styles.names}>
          <Text style={styles.name} numberOfLines={1} accessibilityRole="header">
            {botName}
          </Text>
          <Text style={styles.link} accessibilityRole="link" onPress={openBot}>
            О боте ›
          </Text>
        </View>
      </View>
      <Text style={styles.text}>
        {'Открывая это мини-приложение, Вы принимаете '}
        <Text style={styles.link} accessibilityRole="link" onPress={openTerms}>
          Условия использования мини-приложений
        </Text>
        .
      </Text>
      {privacyPolicyUrl ? (
        <Text style={styles.text}>
          {'Какие данные собирает это приложение, описано в его '}
          <Text style={styles.link} accessibilityRole="link" onPress={() => openPage(privacyPolicyUrl)}>
            политике конфиденциальности
          </Text>
          .
        </Text>
      ) : null}
      <View style={styles.buttons}>
        <Button variant="quiet" small label="Отмена" onPress={() => resolve(false)} />
        <Button variant="quiet" small label="Начать" onPress={() => resolve(true)} />
      </View>
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { maxWidth: 420, gap: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  names: { flex: 1, gap: 2 },
  name: { color: colors.text, fontSize: 17, lineHeight: 22, fontWeight: '600' },
  text: { color: colors.text, fontSize: 15, lineHeight: 21 },
  link: { color: colors.accent, fontSize: 15, lineHeight: 21 },
  buttons: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    gap: 4,
    marginTop: 4,
    marginRight: -8,
    marginBottom: -6,
  },
}));
