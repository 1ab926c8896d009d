import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { Button } from '@/ui/button';
import { Card } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { IconButton } from '@/ui/icon-button';
import { ModalCard } from '@/ui/modal-card';
import { SettingsRow } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';

interface RightsSheetProps<Key extends string> {
  rights: readonly { key: Key; label: string; hint?: string }[];
  /** Switched on at first. */
  chosen: readonly Key[];
  isAdmin: boolean;
  hint: string;
  /** Tells how many are switched on. */
  hasCounter?: boolean;
  note?: string;
  /** Rejects when they could not be saved, else closes the sheet. The rights come in the order of their switching on. */
  onSave(rights: Key[]): Promise<void>;
  onDemote?: () => void;
  onCancel(): void;
}

/** What a bot may do as an admin. Its owner draws it while it is open. */
export function RightsSheet<Key extends string>(props: RightsSheetProps<Key>) {
  const { rights, isAdmin, hint, hasCounter, note, onSave, onDemote, onCancel } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [chosen, setChosen] = useState(props.chosen);
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle');

  const save = async () => {
    setState('saving');
    try {
      await onSave([...chosen]);
    } catch {
      setState('failed');
    }
  };
  const toggle = (right: Key, isOn: boolean) => {
    const others = chosen.filter((one) => one !== right);
    setChosen(isOn ? [...others, right] : others);
  };
  return (
    <ModalCard onRequestClose={onCancel} onPressOutside={onCancel} style={styles.card}>
      <View style={styles.header}>
        <Text style={styles.title} accessibilityRole="header">
          Права бота
        </Text>
        <IconButton icon="x" color={colors.textSecondary} room={10} label="Закрыть" onPress={onCancel} />
      </View>
      <Text style={styles.hint}>{hint}</Text>
      {hasCounter ? <Text style={styles.counter}>{`${chosen.length}/${rights.length}`}</Text> : null}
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
                  value={chosen.includes(key)}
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
      {isAdmin && onDemote ? (
        <Button
          label="Снять права администратора"
          look="danger"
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
