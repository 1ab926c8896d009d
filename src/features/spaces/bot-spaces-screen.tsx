import { useLocalSearchParams } from 'expo-router';
import { useEffect } from 'react';
import { ScrollView, Text } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useGoBack } from '@/ui/back-button';
import { Card } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { Toggle } from '@/ui/toggle';
import { type BotSpaceRow, useBotSpaces } from './administration/use-bot-spaces';

const GLOBAL_HINT =
  'Бот глобальный: его можно найти из любого пространства. Отдельные пространства ниже добавляют его в группы и каналы и позволяют назначать администратором.';
const BOUND_HINT =
  'Бот доступен только в выбранных пространствах: из остальных его не найти, ему нельзя написать и нельзя добавить в группу. Включите пространства, где он нужен.';
const RIGHTS_HINT =
  'Управлять могут только владельцы и администраторы пространства. Глобальным или ограниченным бота делает его владелец в @KestrupBots → «Пространства».';

/** Selects the spaces that a bot belongs to, among those the user manages. */
export function BotSpacesScreen() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const goBack = useGoBack();
  const { botId } = useLocalSearchParams<{ botId?: string }>();
  const { rows, isGlobal, loadError, isChanging, error, change } = useBotSpaces(botId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => {
    if (!botId) goBack();
  }, [botId]);
  if (!botId) return null;
  return (
    <ScrollView style={styles.screen} contentContainerStyle={[styles.column, { paddingBottom: bottom + 24 }]}>
      <Text style={styles.hint}>{`${isGlobal ? GLOBAL_HINT : BOUND_HINT} ${RIGHTS_HINT}`}</Text>
      <ErrorLine isBelowField text={error} />
      {!rows ? (
        <LoadingPlaceholder {...loadError} />
      ) : rows.length === 0 ? (
        <Text style={styles.hint}>У вас нет пространств, где вы владелец или администратор.</Text>
      ) : (
        <Card divided>
          {rows.map((row) => (
            <SettingsRow
              key={row.id}
              title={row.name}
              subtitle={getSpaceSubtitle(row)}
              right={
                <Toggle
                  accessibilityLabel={row.name}
                  value={row.bound}
                  disabled={row.isLegacy || isChanging}
                  onValueChange={(bound) => void change(row.id, bound)}
                />
              }
            />
          ))}
        </Card>
      )}
    </ScrollView>
  );
}

/** The legacy space is the global one. Its toggle only shows whether the bot is global. */
function getSpaceSubtitle({ isLegacy, bound }: BotSpaceRow): string | undefined {
  if (!isLegacy) return undefined;
  return bound ? 'Глобальный бот: доступен везде' : 'Отключено владельцем бота';
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 16, padding: 16 },
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
}));
