import { useRouter } from 'expo-router';
import { getSimilarBots } from '@/api/users-api';
import { openPage } from '@/features/mini-app-launch/pages';
import { pluralWord } from '@/model/plural';
import { Card } from '@/ui/cards';
import { BotGlyph } from '@/ui/glyphs';
import { SettingsRow } from '@/ui/settings-row';
import { useContents } from '@/ui/use-contents';

interface BotCardProps {
  botId: string;
  privacyPolicyUrl?: string;
}

/** What there is to know about a bot. Nothing while there is nothing. */
export function BotCard({ botId, privacyPolicyUrl }: BotCardProps) {
  const router = useRouter();
  // The page is whole without them.
  const { value: similar } = useContents(botId, () => getSimilarBots(botId, 1));
  const count = similar?.total ?? 0;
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
