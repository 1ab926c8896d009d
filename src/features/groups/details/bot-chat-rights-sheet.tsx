import Feather from '@expo/vector-icons/Feather';
import { Fragment, useState } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import { formatContactLabel } from '@/model/people';
import type { ConversationMember } from '@/model/types/chats';
import { Card, CardDivider } from '@/ui/cards';
import { hitArea } from '@/ui/hit-area';
import { ModalCard } from '@/ui/modal-card';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { WideButton } from '@/ui/wide-button';
import { firstChosenRights, rightsOf } from './bot-rights';

interface BotChatRightsSheetProps {
  member: ConversationMember;
  isChannel: boolean;
  onSave(userId: string, rights: string[]): Promise<ConversationMember>;
  /** The caller shows the bot as it is now, and closes the sheet. */
  onDone(member: ConversationMember): void;
  onDemote(): void;
  onCancel(): void;
}

/** What a bot may do as an admin. Its owner draws it while it is open. */
export function BotChatRightsSheet(props: BotChatRightsSheetProps) {
  const { member, isChannel, onSave, onDone, onDemote, onCancel } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [chosen, setChosen] = useState(() => new Set(firstChosenRights(member, isChannel)));
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  const rights = rightsOf(isChannel);
  const kept = rights.filter(({ key }) => chosen.has(key)).map(({ key }) => key);
  const isAdmin = member.role === 'ADMIN';
  const label = formatContactLabel(member.user);
  const where = isChannel ? 'канала' : 'группы';

  const save = async () => {
    setState('saving');
    try {
      onDone(await onSave(member.userId, kept));
    } catch {
      setState('failed');
    }
  };
  const toggle = (key: string, isOn: boolean) => {
    const next = new Set(chosen);
    if (isOn) next.add(key);
    else next.delete(key);
    setChosen(next);
  };
  return (
    <ModalCard onRequestClose={onCancel} onPressOutside={onCancel} style={styles.card}>
      <View style={styles.header}>
        <Text style={styles.title} accessibilityRole="header">
          Права бота
        </Text>
        <Pressable
          {...hitArea(10)}
          accessibilityRole="button"
          accessibilityLabel="Закрыть"
          onPress={onCancel}
        >
          <Feather name="x" size={20} color={colors.textSecondary} />
        </Pressable>
      </View>
      <Text style={styles.hint}>
        {isAdmin
          ? `${label} — администратор ${where}. Что ему можно делать:`
          : `Сделать ${label} администратором ${where}. Отмечено то, что бот запрашивает:`}
      </Text>
      <Text style={styles.counter}>{`${kept.length}/${rights.length}`}</Text>
      <ScrollView style={styles.list}>
        <Card>
          {rights.map(({ key, label: name }, index) => (
            <Fragment key={key}>
              {index > 0 ? <CardDivider /> : null}
              <SettingsRow
                title={name}
                right={
                  <Toggle
                    accessibilityLabel={name}
                    disabled={state === 'saving'}
                    value={chosen.has(key)}
                    onValueChange={(isOn) => toggle(key, isOn)}
                  />
                }
              />
            </Fragment>
          ))}
        </Card>
      </ScrollView>
      {state === 'failed' ? (
        <Text style={styles.error} accessibilityRole="alert">
          Не удалось сохранить права бота
        </Text>
      ) : null}
      <WideButton
        label={isAdmin ? 'Сохранить' : 'Назначить администратором'}
        busy={state === 'saving'}
        onPress={() => void save()}
      />
      {isAdmin ? (
        <WideButton
          label="Снять права администратора"
          destructive
          disabled={state === 'saving'}
          onPress={onDemote}
        />
      ) : null}
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { maxWidth: 420, gap: 12 },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  title: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  counter: { alignSelf: 'flex-end', color: colors.textSecondary, fontSize: 13 },
  list: { flexShrink: 1 },
  error: { color: colors.danger, fontSize: 14, lineHeight: 20 },
}));
