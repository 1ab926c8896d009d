import Feather from '@expo/vector-icons/Feather';
import { useLocalSearchParams } from 'expo-router';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { changeGroup, type GroupChange, getConversation } from '@/api/conversations-api';
import { FormScreen } from '@/features/communities/forms/form-screen';
import type { TopicsLayout } from '@/model/types/chats';
import { Card } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { usePageQuery } from '@/ui/use-page-query';
import { useRequest } from '@/ui/use-request';

function useTopicSettings() {
  const { chatId } = useLocalSearchParams<{ chatId: string }>();
  const { isBusy, error, setError, run } = useRequest();
  const {
    value: group,
    loadError,
    change: setGroup,
  } = usePageQuery(chatId, () => getConversation(chatId), 'Не удалось загрузить группу');

  const change = (topics: GroupChange) =>
    run(async () => {
      const changed = await changeGroup(chatId, topics);
      if (changed.topicsEnabled === undefined) {
        setError('Темы пока недоступны — сервер ещё не обновился');
      } else setGroup(() => changed);
    }, 'Не удалось изменить настройку тем');
  return { group, loadError, isBusy, error, change };
}

/** Settings for whether a group uses topics, and how its members see them. */
export function GroupTopicsScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { group, loadError, isBusy, error, change } = useTopicSettings();
  const layout: TopicsLayout = group?.topicsLayout === 'list' ? 'list' : 'tabs';
  return (
    <FormScreen title="Темы" pageTitle="Темы">
      {group ? (
        <>
          <View style={styles.head}>
            <Feather name="message-square" size={48} color={colors.accent} />
            <Text style={styles.text}>
              Чат группы будет разделён на темы, созданные администраторами и участниками.
            </Text>
          </View>
          <Card>
            <SettingsRow
              title="Включить темы"
              right={
                isBusy ? (
                  <ActivityIndicator size="small" color={colors.accent} />
                ) : (
                  <Toggle
                    accessibilityLabel="Включить темы"
                    value={group.topicsEnabled === true}
                    onValueChange={(topicsEnabled) => void change({ topicsEnabled })}
                  />
                )
              }
            />
          </Card>
          {group.topicsEnabled ? (
            <View>
              <Card>
                <Text style={styles.heading}>Расположение тем</Text>
                <View style={styles.layouts}>
                  {(['tabs', 'list'] as const).map((kind) => (
                    <LayoutOption
                      key={kind}
                      kind={kind}
                      selected={kind === layout}
                      onPress={() => void change({ topicsLayout: kind })}
                    />
                  ))}
                </View>
              </Card>
              <Text style={styles.hint}>Выберите расположение тем на экране у всех участников.</Text>
            </View>
          ) : null}
        </>
      ) : (
        <LoadingPlaceholder {...loadError} style={styles.waiting} />
      )}
      <ErrorLine isBelowField text={error} />
    </FormScreen>
  );
}

interface LayoutOptionProps {
  kind: TopicsLayout;
  selected: boolean;
  onPress(): void;
}

/** Miniature phone that previews the layout. */
function LayoutOption({ kind, selected, onPress }: LayoutOptionProps) {
  const styles = useStyles();
  return (
    <Pressable style={styles.option} accessibilityRole="radio" aria-checked={selected} onPress={onPress}>
      <View style={[styles.phone, selected && styles.selectedPhone]}>
        {kind === 'tabs' ? (
          <>
            <View style={styles.rail}>
              {[0, 1, 2].map((dot) => (
                <View key={dot} style={[styles.dot, dot === 0 && styles.openDot]} />
              ))}
            </View>
            <View style={styles.bubbles}>
              <View style={styles.bubble} />
              <View style={[styles.bubble, styles.ownBubble]} />
            </View>
          </>
        ) : (
          <View style={styles.rows}>
            {[0, 1, 2, 3].map((row) => (
              <View key={row} style={styles.row}>
                <View style={styles.dot} />
                <View style={styles.line} />
              </View>
            ))}
          </View>
        )}
      </View>
      <Text style={[styles.label, selected && styles.selectedLabel]}>
        {kind === 'tabs' ? 'Вкладки' : 'Список'}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  waiting: { marginTop: 40 },
  head: { alignItems: 'center', gap: 14, paddingVertical: 10 },
  text: { color: colors.textSecondary, fontSize: 15, lineHeight: 21, textAlign: 'center' },
  heading: { paddingHorizontal: 16, paddingTop: 14, color: colors.accent, fontSize: 14, fontWeight: '600' },
  layouts: { flexDirection: 'row', justifyContent: 'space-evenly', padding: 16 },
  hint: { marginTop: 8, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  option: { alignItems: 'center', gap: 10 },
  phone: {
    flexDirection: 'row',
    width: 96,
    height: 128,
    overflow: 'hidden',
    borderWidth: 2,
    borderColor: colors.textSecondary,
    borderRadius: 14,
  },
  selectedPhone: { borderColor: colors.accent },
  rail: { width: 22, alignItems: 'center', gap: 8, paddingTop: 12, backgroundColor: colors.fillSubtle },
  dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: colors.fillSubtle },
  openDot: { backgroundColor: colors.border },
  bubbles: { flex: 1, justifyContent: 'flex-end', gap: 8, padding: 8 },
  bubble: { width: '70%', height: 16, borderRadius: 6, backgroundColor: colors.fillSubtle },
  ownBubble: { alignSelf: 'flex-end' },
  rows: { flex: 1, gap: 12, padding: 12 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  line: { flex: 1, height: 6, borderRadius: 3, backgroundColor: colors.fillSubtle },
  label: {
    overflow: 'hidden',
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderRadius: 12,
    color: colors.textSecondary,
    fontSize: 14,
  },
  selectedLabel: { color: colors.onAccent, backgroundColor: colors.accent },
}));
