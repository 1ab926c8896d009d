import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/ui/button';
import { Sheet } from '@/ui/sheet';
import { WheelPicker } from '@/ui/wheel-picker';
import { getMuteEnd, MUTE_DURATIONS } from './mute-durations';

interface MuteDurationSheetProps {
  title: string;
  onCancel(): void;
  /** `until` is the time at which notifications resume. */
  onConfirm(until: string): void;
}

export function MuteDurationSheet({ title, onCancel, onConfirm }: MuteDurationSheetProps) {
  const [minutes, setMinutes] = useState(30);
  return (
    <Sheet isFloating title={title} onClosed={onCancel}>
      <View style={styles.wheel}>
        <WheelPicker
          options={MUTE_DURATIONS}
          value={minutes}
          onChange={setMinutes}
          width={260}
          accessibilityLabel="Длительность"
        />
      </View>
      <Button label="Подтвердить" onPress={() => onConfirm(getMuteEnd(minutes))} />
    </Sheet>
  );
}

const styles = StyleSheet.create({ wheel: { alignItems: 'center', paddingBottom: 16 } });
