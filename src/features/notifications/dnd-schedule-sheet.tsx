import { useState } from 'react';
import { Text, View } from 'react-native';
import { isScheduleEnabled } from '@/model/quiet-time';
import type { NotificationSchedule } from '@/model/types/chats';
import { getDeviceTimezone } from '@/platform/device-info';
import { Button } from '@/ui/button';
import { Chip } from '@/ui/chip';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { WheelPicker } from '@/ui/wheel-picker';
import {
  EMPTY_NOTIFICATION_SCHEDULE,
  formatMinutesOfDay,
  WEEKDAY_LABELS,
  WEEKDAYS_ALL,
  WEEKDAYS_WEEKEND,
  WEEKDAYS_WORK,
} from './notification-schedule';

const DAY_MINUTES = 24 * 60;
const DEFAULT_FROM_MINUTES = 22 * 60;
const DEFAULT_TO_MINUTES = 7 * 60;
const STEP_MINUTES = 5;
const TIMES = Array.from({ length: DAY_MINUTES / STEP_MINUTES }, (_, index) => {
  const value = index * STEP_MINUTES;
  return { value, label: formatMinutesOfDay(value) };
});
const PRESETS = [
  { days: WEEKDAYS_ALL, label: 'Каждый день' },
  { days: WEEKDAYS_WORK, label: 'Пн–Пт' },
  { days: WEEKDAYS_WEEKEND, label: 'Сб–Вс' },
];

interface DndScheduleSheetProps {
  title: string;
  initial: NotificationSchedule | null;
  onCancel(): void;
  onSave(schedule: NotificationSchedule): void;
}

export function DndScheduleSheet({ title, initial, onCancel, onSave }: DndScheduleSheetProps) {
  const styles = useStyles();
  const wasEnabled = isScheduleEnabled(initial);
  const [days, setDays] = useState(wasEnabled ? initial.dndDays & WEEKDAYS_ALL : WEEKDAYS_ALL);
  const [from, setFrom] = useState(wasEnabled ? roundToStep(initial.dndFromMinutes) : DEFAULT_FROM_MINUTES);
  const [to, setTo] = useState(wasEnabled ? roundToStep(initial.dndToMinutes) : DEFAULT_TO_MINUTES);

  return (
    <Sheet isFloating title={title} onClosed={onCancel}>
      <Text style={styles.hint}>{formatHint(from, to)}</Text>
      <View style={styles.chips}>
        {PRESETS.map((preset) => (
          <Chip
            key={preset.label}
            label={preset.label}
            role="checkbox"
            style={styles.chip}
            isOn={days === preset.days}
            onPress={() => setDays(preset.days)}
          />
        ))}
      </View>
      <View style={styles.chips}>
        {WEEKDAY_LABELS.map((label, day) => (
          <Chip
            key={label}
            label={label}
            role="checkbox"
            style={styles.chip}
            isOn={(days & (1 << day)) !== 0}
            onPress={() => setDays(days ^ (1 << day))}
          />
        ))}
      </View>
      <View style={styles.wheels}>
        <Text style={styles.wheelLabel}>С</Text>
        <WheelPicker options={TIMES} value={from} onChange={setFrom} width={96} loop accessibilityLabel="С" />
        <Text style={styles.wheelLabel}>До</Text>
        <WheelPicker options={TIMES} value={to} onChange={setTo} width={96} loop accessibilityLabel="До" />
      </View>
      {wasEnabled ? (
        <Button
          label="Выключить расписание"
          variant="danger"
          onPress={() => onSave(EMPTY_NOTIFICATION_SCHEDULE)}
        />
      ) : null}
      <Button
        label="Сохранить"
        disabled={days === 0 || from === to}
        onPress={() =>
          onSave({ dndDays: days, dndFromMinutes: from, dndToMinutes: to, dndTimezone: getDeviceTimezone() })
        }
      />
    </Sheet>
  );
}

const roundToStep = (minutes: number) => (Math.round(minutes / STEP_MINUTES) * STEP_MINUTES) % DAY_MINUTES;

function formatHint(from: number, to: number): string {
  if (from === to) return 'Начало и конец совпадают — выберите разное время';
  const hours = `Тихо с ${formatMinutesOfDay(from)} до ${formatMinutesOfDay(to)}`;
  return to < from ? `${hours} следующего дня` : hours;
}

const useStyles = makeStyles((colors) => ({
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 6, marginTop: 12 },
  chip: { paddingHorizontal: 8 }, // seven days fit in one row, also on a 360 px screen
  wheels: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    paddingVertical: 12,
  },
  wheelLabel: { color: colors.textSecondary, fontSize: 15 },
}));
