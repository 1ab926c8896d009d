import Feather from '@expo/vector-icons/Feather';
import { Fragment, useState } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import { formatContactLabel } from '@/model/people';
import type { SpaceBotRight, SpaceMember } from '@/model/types/spaces';
import { Card, CardDivider } from '@/ui/cards';
import { hitArea } from '@/ui/hit-area';
import { ModalCard } from '@/ui/modal-card';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { WideButton } from '@/ui/wide-button';
import { firstChosenSpaceRights, SPACE_BOT_RIGHTS } from './space-rules';

interface BotRightsSheetProps {
  member: SpaceMember;
  onSave(userId: string, rights: SpaceBotRight[]): Promise<SpaceMember>;
  /** The caller shows the bot as it is now, and closes the sheet. */
  onDone(member: SpaceMember): void;
  onDemote?(member: SpaceMember): void;
  onCancel(): void;
}

/** What a bot may do as an administrator of a space. Its owner draws it while it is open. */
export function BotRightsSheet({ member, onSave, onDone, onDemote, onCancel }: BotRightsSheetProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  /** In the order in which they were switched on. */
  const [chosen, setChosen] = useState(() => firstChosenSpaceRights(member));
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  const isAdmin = member.role === 'ADMIN';
  const label = formatContactLabel(member.user);

  const save = async () => {
    setState('saving');
    try {
      onDone(await onSave(member.userId, chosen));
    } catch {
      setState('failed');
    }
  };
  const toggle = (right: SpaceBotRight, isOn: boolean) => {
    const others = chosen.filter((one) => one !== right);
    setChosen(isOn ? [...others, right] : others);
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
          ? `${label} — администратор пространства. Что ему можно делать:`
          : `Сделать ${label} администратором пространства. Что ему можно делать:`}
      </Text>
      <ScrollView style={styles.list}>
        <Card>
          {SPACE_BOT_RIGHTS.map(({ key, title, hint }, index) => (
            <Fragment key={key}>
              {index > 0 ? <CardDivider /> : null}
              <SettingsRow
                title={title}
                subtitle={hint}
                right={
                  <Toggle
                    accessibilityLabel={title}
                    disabled={state === 'saving'}
                    value={chosen.includes(key)}
                    onValueChange={(isOn) => toggle(key, isOn)}
                  />
                }
              />
            </Fragment>
          ))}
        </Card>
      </ScrollView>
      <Text style={styles.hint}>Уведомления пространства бот может отправлять и без этих прав.</Text>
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
      {isAdmin && onDemote ? (
        <WideButton
          label="Снять права администратора"
          destructive
          disabled={state === 'saving'}
          onPress={() => onDemote(member)}
        />
      ) : null}
    </ModalCard>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { maxWidth: 380, gap: 12 },
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  title: { color: colors.text, fontSize: 18, lineHeight: 24, fontWeight: '700' },
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  list: { flexShrink: 1 },
  error: { color: colors.danger, fontSize: 14, lineHeight: 20 },
}));
