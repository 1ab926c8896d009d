import { useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { serverNow, useMinute } from '@/core/clock';
import type { ScheduleRepeat } from '@/model/types/scheduled';
import { Button } from '@/ui/button';
import { Chip } from '@/ui/chip';
import { ErrorLine } from '@/ui/error-line';
import { PillTabsScroller } from '@/ui/pill-tabs-scroller';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { WheelPicker } from '@/ui/wheel-picker';
import {
  addDays,
  DEFAULT_SCHEDULE_TIME,
  getPresets,
  resolveScheduleTime,
  type ScheduleChoice,
  SELECTABLE_DAYS,
  validateSchedule,
} from './schedule-choice';
import { daysBetween, formatDayLabel, formatScheduleAction, startOfDay } from './schedule-texts';

const createTwoDigitOptions = (size: number) =>
  Array.from({ length: size }, (_, value) => ({ value, label: String(value).padStart(2, '0') }));
const HOURS = createTwoDigitOptions(24);
const MINUTES = createTwoDigitOptions(60);
const createDayOptions = (today: number) =>
  Array.from({ length: SELECTABLE_DAYS }, (_, value) => ({
    value,
    label: formatDayLabel(addDays(new Date(today), value), new Date(today)),
  }));
const UNITS = [
  { unit: 'DAY', label: 'дн.' },
  { unit: 'WEEK', label: 'нед.' },
  { unit: 'MONTH', label: 'мес.' },
] as const;

interface ScheduleMessageSheetProps {
  title?: string;
  initialDate?: Date | null;
  initialRepeat?: ScheduleRepeat | null;
  /** The choice is being saved. */
  busy?: boolean;
  /** Why saving it failed. */
  error?: string | null;
  onCancel(): void;
  /** A null `repeat` posts once. */
  onConfirm(moment: Date, repeat: ScheduleRepeat | null): void;
}

/** Lets the user choose when a message is posted, and how often. */
export function ScheduleMessageSheet(props: ScheduleMessageSheetProps) {
  const { title = 'Отправить позже', initialDate, initialRepeat, busy, error, onCancel, onConfirm } = props;
  const styles = useStyles();
  const [now, setNow] = useState(() => new Date(serverNow()));
  const minute = useMinute();
  if (new Date(now).setSeconds(0, 0) !== minute) setNow(new Date(minute));
  const [choice, setChoice] = useState<ScheduleChoice>(() => ({
    time: initialDate ?? DEFAULT_SCHEDULE_TIME,
    isRepeating: Boolean(initialRepeat),
    every: String(initialRepeat?.every ?? 1),
    unit: initialRepeat?.unit ?? 'DAY',
    count: String(initialRepeat?.count ?? ''),
  }));
  const updateChoice = (changes: Partial<ScheduleChoice>) =>
    setChoice((previous) => ({ ...previous, ...changes }));
  const { time, isRepeating } = choice;
  const moment = resolveScheduleTime(time, now);
  const isValid = validateSchedule(choice, now) !== undefined;
  /** Makes a relative time absolute: otherwise the next minute would turn the wheels under the finger. */
  const freezeTime = () => {
    if (typeof time === 'number') updateChoice({ time: moment });
  };
  const confirm = () => {
    const tappedAt = new Date(serverNow());
    setNow(tappedAt); // rejects times that have passed since the minute began
    const chosen = validateSchedule(choice, tappedAt);
    if (!chosen) return;
    updateChoice({ time: chosen.moment }); // another tap after a lost response requests the same time
    onConfirm(chosen.moment, chosen.repeat);
  };

  return (
    <Sheet isFloating title={title} onClosed={onCancel}>
      <PillTabsScroller style={styles.presets} contentContainerStyle={styles.chips}>
        {getPresets(now).map((preset) => (
          <Chip
            key={preset.label}
            label={preset.label}
            role="radio"
            isOn={preset.time.valueOf() === time.valueOf()}
            onPress={() => updateChoice({ time: preset.time })}
          />
        ))}
      </PillTabsScroller>
      <MomentWheels
        now={now}
        moment={moment}
        onTouch={freezeTime}
        onChange={(newMoment) => updateChoice({ time: newMoment })}
      />
      <View style={styles.modes}>
        <Chip
          role="radio"
          grows
          label="Разово"
          isOn={!isRepeating}
          onPress={() => updateChoice({ isRepeating: false })}
        />
        <Chip
          role="radio"
          grows
          label="Повторять"
          isOn={isRepeating}
          onPress={() => updateChoice({ isRepeating: true })}
        />
      </View>
      {isRepeating ? <RepeatFields choice={choice} onChange={updateChoice} /> : null}
      <ErrorLine text={error} style={styles.error} />
      <Button
        busy={busy}
        label={isValid ? formatScheduleAction(moment, now) : 'Выберите время в будущем'}
        disabled={!isValid}
        onPress={confirm}
      />
    </Sheet>
  );
}

interface MomentWheelsProps {
  now: Date;
  moment: Date;
  /** Called when the wheels are touched, even before they turn. */
  onTouch(): void;
  onChange(moment: Date): void;
}

function MomentWheels({ now, moment, onTouch, onChange }: MomentWheelsProps) {
  const styles = useStyles();
  const today = startOfDay(now).getTime();
  const day = Math.max(0, daysBetween(now, moment));
  const [hour, minute] = [moment.getHours(), moment.getMinutes()];
  const touchHandlers = { onTouchStart: onTouch, onWheel: onTouch };
  return (
    <View style={styles.wheels} {...touchHandlers}>
      <WheelPicker
        accessibilityLabel="День"
        options={createDayOptions(today)}
        value={day}
        onChange={(newDay) => onChange(addDays(now, newDay, hour, minute))}
      />
      <WheelPicker
        accessibilityLabel="Часы"
        options={HOURS}
        value={hour}
        onChange={(newHour) => onChange(addDays(now, day, newHour, minute))}
        width={72}
        loop
      />
      <WheelPicker
        accessibilityLabel="Минуты"
        options={MINUTES}
        value={minute}
        onChange={(newMinute) => onChange(addDays(now, day, hour, newMinute))}
        width={72}
        loop
      />
    </View>
  );
}

interface RepeatFieldsProps {
  choice: ScheduleChoice;
  onChange(changes: Partial<ScheduleChoice>): void;
}

function RepeatFields({ choice, onChange }: RepeatFieldsProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.repeat}>
      <View style={styles.repeatRow}>
        <Text style={styles.label}>Повторять каждые</Text>
        <TextInput
          style={styles.field}
          value={choice.every}
          onChangeText={(every) => onChange({ every })}
          keyboardType="number-pad"
          maxLength={3}
          accessibilityLabel="Повторять каждые"
        />
        <View style={styles.units}>
          {UNITS.map(({ unit, label }) => (
            <Chip
              key={unit}
              role="radio"
              label={label}
              isOn={choice.unit === unit}
              onPress={() => onChange({ unit })}
            />
          ))}
        </View>
      </View>
      <View style={styles.repeatRow}>
        <Text style={styles.label}>Сколько раз</Text>
        <TextInput
          style={styles.field}
          value={choice.count}
          onChangeText={(count) => onChange({ count })}
          keyboardType="number-pad"
          maxLength={4}
          placeholder="∞"
          placeholderTextColor={colors.textSecondary}
          accessibilityLabel="Сколько раз"
        />
        <Text style={styles.hint}>{choice.count ? 'потом остановится' : 'пока не удалю'}</Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  presets: { flexGrow: 0, marginHorizontal: -20 },
  chips: { gap: 8, paddingHorizontal: 20 },
  wheels: { flexDirection: 'row', gap: 8, paddingVertical: 12 },
  modes: { flexDirection: 'row', gap: 8, marginBottom: 14 },
  repeat: { gap: 10, marginBottom: 14 },
  repeatRow: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  units: { flexDirection: 'row', gap: 8 },
  label: { color: colors.text, fontSize: 15, lineHeight: 20 },
  field: {
    width: 56,
    height: 36,
    borderRadius: 10,
    backgroundColor: colors.fillSubtle,
    color: colors.text,
    fontSize: 15,
    textAlign: 'center',
  },
  error: { marginBottom: 10, textAlign: 'center' },
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 18 },
}));
