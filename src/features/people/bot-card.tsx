import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { getSimilarBots } from '@/api/users-api';
import { openPage } from '@/features/mini-app-launch/pages';
import { pluralWord } from '@/model/plural';
import { Card } from '@/ui/cards';
import { BotGlyph } from '@/ui/glyphs';
import { SettingsRow } from '@/ui/settings-row';

interface BotCardProps {
  botId: string;
  privacyPolicyUrl?: string;
}

/** What there is to know about a bot. Nothing while there is nothing. */
export function BotCard({ botId, privacyPolicyUrl }: BotCardProps) {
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
  if (count === 0 && !privacyPolicyUrl) return null;
  return (
    <Card divided>
      {count > 0 ? (
        <SettingsRow
          icon={BotGlyph}
          title={`${count} ${pluralWord(count, 'похожий бот', 'похожих бота', 'похожих ботов')}`}
          chevron
          onPress={() => router.push({ pathname: '/profile/similar-bots', params: { botId } })}
        />
      ) : null}
      {privacyPolicyUrl ? (
        <SettingsRow
          icon="shield"
          title="Политика конфиденциальности бота"
          onPress={() => openPage(privacyPolicyUrl)}
        />
      ) : null}
    </Card>
  );
}
