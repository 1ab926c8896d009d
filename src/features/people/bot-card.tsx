import { useRouter } from 'expo-router';
import { getSimilarBots } from '@/api/users-api';
import { openPage } from '@/features/mini-app-launch/web-pages';
import { pluralWord } from '@/model/plural';
import { Card } from '@/ui/cards';
import { BotGlyph } from '@/ui/glyphs';
import { SettingsRow } from '@/ui/settings-row';
import { usePageQuery } from '@/ui/use-page-query';

interface BotCardProps {
  botId: string;
  privacyPolicyUrl?: string;
}

/** Additional information about a bot; renders nothing if there is none. */
export function BotCard({ botId, privacyPolicyUrl }: BotCardProps) {
  const router = useRouter();
  // Optional: the page is complete without similar bots.
  const { value: similarBots } = usePageQuery(botId, () => getSimilarBots(botId, 1));
  const count = similarBots?.total ?? 0;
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
