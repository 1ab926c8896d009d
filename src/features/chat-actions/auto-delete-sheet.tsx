import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/ui/button';
import { Sheet } from '@/ui/sheet';
import { WheelPicker } from '@/ui/wheel-picker';
import { buildCountOptions, buildUnitOptions, convertToUnit, toPeriod } from './auto-delete-periods';

interface AutoDeleteSheetProps {
  /** In seconds; null when auto-delete is off. */
  current: number | null;
  onCancel(): void;
  onConfirm(seconds: number | null): void;
}

export function AutoDeleteSheet({ current, onCancel, onConfirm }: AutoDeleteSheetProps) {
  const [period, setPeriod] = useState(() => toPeriod(current));
  const { count, unit } = period;
  return (
    <Sheet isFloating title="Автоудаление через..." onClosed={onCancel}>
      <View style={styles.wheels}>
        <WheelPicker
          options={buildCountOptions(unit)}
          value={count}
          onChange={(next) => setPeriod({ count: next, unit })}
          accessibilityLabel="Сколько"
        />
        <WheelPicker
          options={buildUnitOptions(count)}
          value={unit}
          onChange={(next) => setPeriod(convertToUnit(period, next))}
          accessibilityLabel="Единица"
        />
      </View>
      <Button label="Подтвердить" onPress={() => onConfirm(count * unit)} />
      {current ? (
        <Button label="Отключить автоудаление" variant="danger" onPress={() => onConfirm(null)} />
      ) : null}
    </Sheet>
  );
}

const styles = StyleSheet.create({ wheels: { flexDirection: 'row', gap: 12, paddingBottom: 16 } });
