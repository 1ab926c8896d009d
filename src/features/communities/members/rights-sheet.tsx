import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { formatContactLabel } from '@/model/people';
import { Button } from '@/ui/button';
import { Card } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { IconButton } from '@/ui/icon-button';
import { ModalCard } from '@/ui/modal-card';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';
import { type BotRightsProps, KIND_GENITIVE, type Member } from './community';

interface RightsSheetProps<M extends Member, Right extends string> extends BotRightsProps<M, Right> {
  kind: keyof typeof KIND_GENITIVE;
  rights: readonly { key: Right; label: string; hint?: string }[];
  /** Rights that are initially switched on. */
  initialRights: readonly Right[];
  /** Heading of the list for a bot that is not an admin yet. */
  newAdminHint?: string;
  /** Shows how many rights are switched on. */
  hasCounter?: boolean;
  note?: string;
}

/**
 * Edits the admin rights of a bot. Render it only while it is open. `onSave` receives the rights in the order
 * in which they were switched on.
 */
export function RightsSheet<M extends Member, Right extends string>(props: RightsSheetProps<M, Right>) {
  const { member, kind, rights, newAdminHint = 'Что ему можно делать:', hasCounter, note } = props;
  const { onSave, onDone, onDemote, onCancel } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [selectedRights, setSelectedRights] = useState(props.initialRights);
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');
  const isAdmin = member.role === 'ADMIN';
  const bot = formatContactLabel(member.user);

  const save = async () => {
    setState('saving');
    try {
      onDone(await onSave(member.userId, [...selectedRights]));
    } catch {
      setState('failed');
    }
  };
  const toggle = (right: Right, isOn: boolean) => {
    const others = selectedRights.filter((other) => other !== right);
    setSelectedRights(isOn ? [...others, right] : others);
  };
  return (
    <ModalCard onRequestClose={onCancel} onPressOutside={onCancel} style={styles.card}>
      <View style={styles.header}>
        <Text style={styles.title} accessibilityRole="header">
          Права бота
        </Text>
        <IconButton icon="x" color={colors.textSecondary} hitSlop={10} label="Закрыть" onPress={onCancel} />
      </View>
      <Text style={styles.hint}>
        {isAdmin
          ? `${bot} — администратор ${KIND_GENITIVE[kind]}. Что ему можно делать:`
          : `Сделать ${bot} администратором ${KIND_GENITIVE[kind]}. ${newAdminHint}`}
      </Text>
      {hasCounter ? <Text style={styles.counter}>{`${selectedRights.length}/${rights.length}`}</Text> : null}
      <ScrollView style={styles.list}>
        <Card divided>
          {rights.map(({ key, label, hint: subtitle }) => (
            <SettingsRow
              key={key}
              title={label}
              subtitle={subtitle}
              right={
                <Toggle
                  accessibilityLabel={label}
                  disabled={state === 'saving'}
                  value={selectedRights.includes(key)}
                  onValueChange={(isOn) => toggle(key, isOn)}
                />
              }
            />
          ))}
        </Card>
      </ScrollView>
      {note ? <Text style={styles.hint}>{note}</Text> : null}
      <ErrorLine text={state === 'failed' && 'Не удалось сохранить права бота'} />
      <Button
        label={isAdmin ? 'Сохранить' : 'Назначить администратором'}
        busy={state === 'saving'}
        onPress={() => void save()}
      />
      {isAdmin ? (
        <Button
          label="Снять права администратора"
          variant="danger"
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
}));
