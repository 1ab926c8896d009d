import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { getSimilarBots } from '@/api/users-api';
import { pluralWord } from '@/model/plural';
import { Card } from '@/ui/cards';
import { SettingsRow } from '@/ui/settings-row';

/** Nothing while there are none, or none are known. */
export function SimilarBotsRow({ botId }: { botId: string }) {
  const router = useRouter();
  const [count, setCount] = useState(0);
  useEffect(() => {
    let isCurrent = true;
    getSimilarBots(botId, 1).then(
      ({ total }) => isCurrent && setCount(total),
      () => {}, // the page is whole without them
    );
    return () => {
      isCurrent = false;
    };
  }, [botId]);
  if (count === 0) return null;
  return (
    <Card>
      <SettingsRow
        icon="cpu"
        title={`${count} ${pluralWord(count, 'похожий бот', 'похожих бота', 'похожих ботов')}`}
        chevron
        onPress={() => router.push({ pathname: '/profile/similar-bots', params: { botId } })}
      />
    </Card>
  );
}
