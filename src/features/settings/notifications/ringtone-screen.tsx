import { formatPlaybackTime } from '@/model/playback-time';
import type { CallRingtones } from '@/session/native-push';
import { IconButton } from '@/ui/icon-button';
import { SettingsPage, SettingsSection } from '@/ui/settings-page';
import { SettingsRow } from '@/ui/settings-row';
import { useTheme } from '@/ui/theme/use-theme';
import { useConfirm } from '@/ui/use-confirm';
import { BRAND_RINGTONE, getCustomRingtoneId, SYSTEM_RINGTONE } from './ringtone-texts';
import { useRingtones } from './use-ringtones';

type CustomRingtone = CallRingtones['custom'][number];

export function RingtoneScreen() {
  const { colors } = useTheme();
  const { selected, custom, isImporting, choose, add, remove } = useRingtones();
  const confirmDialog = useConfirm();
  const confirmRemove = ({ id, name }: CustomRingtone) =>
    confirmDialog.ask({
      title: 'Удалить мелодию?',
      message: name,
      cancelLabel: 'Отменить',
      confirmLabel: 'Удалить',
      destructive: true,
      onConfirm: () => remove(id),
    });
  const renderChoice = (ringtone: string, title: string) => (
    <SettingsRow markOnDisc title={title} chosen={selected === ringtone} onPress={() => choose(ringtone)} />
  );
  return (
    <SettingsPage title="Рингтон звонка" overlay={confirmDialog.element}>
      <SettingsSection>
        {renderChoice('brand', BRAND_RINGTONE)}
        {renderChoice('system', SYSTEM_RINGTONE)}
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
            chosen={selected === getCustomRingtoneId(ringtone.id)}
            right={
              <IconButton
                icon="trash-2"
                size={18}
                color={colors.textSecondary}
                hitSlop={10}
                label="Удалить мелодию"
                onPress={() => confirmRemove(ringtone)}
              />
            }
            onPress={() => choose(getCustomRingtoneId(ringtone.id))}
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
