import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Pressable } from 'react-native';
import { formatPlaybackTime } from '@/model/playback-time';
import type { CallRingtones } from '@/session/native-push';
import { useBackPress } from '@/ui/back-press';
import { ConfirmDialog } from '@/ui/confirm-dialog';
import { hitArea } from '@/ui/hit-area';
import { SettingsPage, SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { useTheme } from '@/ui/theme/use-theme';
import { BRAND_RINGTONE, customRingtone, SYSTEM_RINGTONE } from './ringtone-texts';
import { useRingtones } from './use-ringtones';

type CustomRingtone = CallRingtones['custom'][number];

/** What is heard when somebody calls. */
export function RingtoneScreen() {
  const { colors } = useTheme();
  const { selected, custom, isImporting, choose, add, remove } = useRingtones();
  const [doomed, setDoomed] = useState<CustomRingtone | null>(null);
  const keep = () => setDoomed(null);
  useBackPress(doomed !== null, keep);
  const choice = (ringtone: string, title: string) => (
    <SettingsRow markOnDisc title={title} chosen={selected === ringtone} onPress={() => choose(ringtone)} />
  );
  return (
    <SettingsPage
      title="Рингтон звонка"
      above={
        doomed ? (
          <ConfirmDialog
            destructive
            title="Удалить мелодию?"
            message={doomed.name}
            cancelLabel="Отменить"
            confirmLabel="Удалить"
            onCancel={keep}
            onConfirm={() => {
              remove(doomed.id);
              keep();
            }}
          />
        ) : null
      }
    >
      <SettingsSection>
        {choice('brand', BRAND_RINGTONE)}
        {choice('system', SYSTEM_RINGTONE)}
      </SettingsSection>
      <SettingsSection
        accentLabel
        label="Мои рингтоны"
        hint="Файл должен быть до 15 мин и весить не больше 50 МБ"
      >
        {custom.map((ringtone) => (
          <SettingsRow
            key={ringtone.id}
            markOnDisc
            title={ringtone.name}
            subtitle={formatPlaybackTime(Math.round(ringtone.durationMs / 1000))}
            chosen={selected === customRingtone(ringtone.id)}
            right={
              <Pressable
                {...hitArea(10)}
                accessibilityRole="button"
                accessibilityLabel="Удалить мелодию"
                onPress={() => setDoomed(ringtone)}
              >
                <Feather name="trash-2" size={18} color={colors.textSecondary} />
              </Pressable>
            }
            onPress={() => choose(customRingtone(ringtone.id))}
          />
        ))}
        <SettingsRow
          icon="plus"
          iconBackground={null}
          iconColor={colors.accent}
          title="Добавить"
          titleColor={colors.accent}
          busy={isImporting}
          onPress={() => void add()}
        />
      </SettingsSection>
    </SettingsPage>
  );
}
