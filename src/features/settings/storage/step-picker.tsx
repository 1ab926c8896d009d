import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { DragArea } from '@/ui/drag-area';
import { makeStyles } from '@/ui/theme/make-styles';

type Step = number | null;

interface StepPickerProps {
  label: string;
  steps: readonly Step[];
  value: Step;
  format(step: Step): string;
  /** Called when a drag ends, not for the steps it passes. */
  onChange(step: Step): void;
}

export function StepPicker({ label, steps, value, format, onChange }: StepPickerProps) {
  const styles = useStyles();
  const [draggedIndex, setDraggedIndex] = useState<number | null>(null);
  const lastIndex = Math.max(1, steps.length - 1); // never 0, because positions are divided by it
  const currentIndex = draggedIndex ?? Math.max(0, steps.indexOf(value));
  const getStepIndex = (x: number) => Math.round(x * (steps.length - 1));
  return (
    <View style={styles.picker}>
      <View style={styles.labels}>
        {steps.map((step, index) => (
          <Pressable
            key={format(step)}
            accessibilityRole="radio"
            aria-checked={index === currentIndex}
            style={styles.cell}
            onPress={() => onChange(step)}
          >
            <Text numberOfLines={1} style={[styles.label, index === currentIndex && styles.currentLabel]}>
              {format(step)}
            </Text>
          </Pressable>
        ))}
      </View>
      <DragArea
        horizontalOnly
        label={label}
        position={{ x: currentIndex / lastIndex, y: 0.5 }}
        step={1 / lastIndex}
        valueText={format(steps[currentIndex]!)}
        style={styles.area}
        onDrag={({ x }) => setDraggedIndex(getStepIndex(x))}
        onRelease={(position) => {
          setDraggedIndex(null);
          if (!position) return; // the page has scrolled instead
          const step = steps[getStepIndex(position.x)]!;
          if (step !== value) onChange(step);
        }}
      >
        <View style={styles.track}>
          <View style={[styles.filled, { width: `${(currentIndex / lastIndex) * 100}%` }]} />
          {steps.map((step, index) => (
            <View
              key={format(step)}
              style={[
                styles.dot,
                { left: `${(index / lastIndex) * 100}%` },
                index <= currentIndex && styles.reachedDot,
                index === currentIndex && styles.currentDot,
              ]}
            />
          ))}
        </View>
      </DragArea>
    </View>
  );
}

const DOT = 10;
const CURRENT_DOT = 20;

const useStyles = makeStyles((colors) => ({
  picker: { gap: 2, paddingHorizontal: 14, paddingBottom: 6 },
  labels: { flexDirection: 'row' },
  cell: { flex: 1, alignItems: 'center', paddingVertical: 6 },
  label: { color: colors.textSecondary, fontSize: 13 },
  currentLabel: { color: colors.accent, fontWeight: '600' },
  area: { marginHorizontal: 10, paddingVertical: 14 },
  track: { height: 4, borderRadius: 2, backgroundColor: colors.border, pointerEvents: 'none' },
  filled: { height: 4, borderRadius: 2, backgroundColor: colors.accent },
  dot: {
    position: 'absolute',
    top: 2 - DOT / 2,
    width: DOT,
    height: DOT,
    marginLeft: -DOT / 2,
    borderRadius: DOT / 2,
    backgroundColor: colors.border,
  },
  reachedDot: { backgroundColor: colors.accent },
  currentDot: {
    top: 2 - CURRENT_DOT / 2,
    width: CURRENT_DOT,
    height: CURRENT_DOT,
    marginLeft: -CURRENT_DOT / 2,
    borderRadius: CURRENT_DOT / 2,
  },
}));
