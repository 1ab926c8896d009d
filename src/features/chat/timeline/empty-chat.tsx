import { useEffect, useEffectEvent } from 'react';
import { Text, View } from 'react-native';
import { canPostInChannel } from '@/features/groups/channel-rights';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../contract';

/** What stands where no message is yet. */
export function EmptyChat({ onShown }: { onShown?(): void }) {
  const styles = useStyles();
  const detail = useChatState((state) => state.detail);
  const shown = useEffectEvent(() => onShown?.());
  useEffect(() => shown(), []);

  let title = 'Здесь пока тихо…';
  let text: string | null = 'Напишите первое сообщение';
  if (detail?.type === 'system') [title, text] = ['У Вас пока нет уведомлений', null];
  else if (detail?.isChannel) {
    [title, text] = canPostInChannel(detail.myRole)
      ? ['Канал готов', 'Добавляйте посты и приглашайте подписчиков']
      : ['В канале пока нет постов', null];
  }
  return (
    <View style={styles.centre}>
      <View style={styles.card}>
        <Text style={styles.title}>{title}</Text>
        {text ? <Text style={styles.text}>{text}</Text> : null}
      </View>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  // The same on every wallpaper, light or dark.
  card: {
    maxWidth: 280,
    gap: 8,
    paddingHorizontal: 20,
    paddingVertical: 16,
    borderRadius: 20,
    backgroundColor: 'rgba(33,45,58,0.85)',
  },
  title: { color: '#FFFFFF', fontSize: 15, fontWeight: '600', textAlign: 'center' },
  text: { color: '#E6EDF3', fontSize: 15, textAlign: 'center' },
}));
