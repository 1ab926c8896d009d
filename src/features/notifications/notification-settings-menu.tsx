import { useState } from 'react';
import { isScheduleEnabled } from '@/model/quiet-time';
import type { NotificationSchedule } from '@/model/types/chats';
import { ActionMenu } from '@/ui/action-menu';
import { DndScheduleSheet } from './dnd-schedule-sheet';
import { MuteDurationSheet } from './mute-duration-sheet';
import { formatMutedUntilLabel } from './mute-durations';
import { formatScheduleSummary } from './notification-schedule';

interface NotificationSettingsMenuProps {
  muted: boolean;
  mutedUntil: string | null;
  schedule: NotificationSchedule | null;
  /** What is muted if it is not a plain chat, in the genitive: "группы", "канала", "пространства". */
  scopeLabel?: string;
  onClose(): void;
  /** `until` is null for an indefinite mute. */
  onChangeMute(muted: boolean, until: string | null): void;
  onChangeSchedule(schedule: NotificationSchedule): void;
}

/** Mutes a chat or space temporarily, on a schedule or indefinitely. Render it only while it is open. */
export function NotificationSettingsMenu(props: NotificationSettingsMenuProps) {
  const { muted, schedule, scopeLabel, onClose, onChangeMute, onChangeSchedule } = props;
  const [sheet, setSheet] = useState<'duration' | 'schedule' | null>(null);
  const scope = scopeLabel ? ` ${scopeLabel}` : '';

  if (sheet === 'duration') {
    return (
      <MuteDurationSheet
        title={`Выключить уведомления${scope} на...`}
        onCancel={onClose}
        onConfirm={(until) => {
          onChangeMute(true, until);
          onClose();
        }}
      />
    );
  }
  if (sheet === 'schedule') {
    return (
      <DndScheduleSheet
        title={`Не беспокоить${scope}`}
        initial={schedule}
        onCancel={onClose}
        onSave={(next) => {
          onChangeSchedule(next);
          onClose();
        }}
      />
    );
  }
  return (
    <ActionMenu
      title={getMenuTitle(props)}
      onClose={onClose}
      items={[
        { icon: 'clock', label: 'Выключить на время…', keepsOpen: true, onPress: () => setSheet('duration') },
        {
          icon: 'sliders',
          label: isScheduleEnabled(schedule) ? 'Настроить расписание' : 'Настроить',
          keepsOpen: true,
          onPress: () => setSheet('schedule'),
        },
        muted
          ? { icon: 'bell', label: 'Включить уведомления', onPress: () => onChangeMute(false, null) }
          : {
              icon: 'bell-off',
              label: 'Выключить уведомления',
              destructive: true,
              onPress: () => onChangeMute(true, null),
            },
      ]}
    />
  );
}

function getMenuTitle({ muted, mutedUntil, schedule }: NotificationSettingsMenuProps): string | undefined {
  const end = formatMutedUntilLabel(mutedUntil);
  if (muted) return end ? `Без звука ${end}` : 'Уведомления выключены';
  const summary = formatScheduleSummary(schedule);
  return summary ? `Не беспокоить: ${summary}` : undefined;
}
