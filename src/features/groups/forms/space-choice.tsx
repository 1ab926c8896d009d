import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { nonGlobalSpaceId } from '@/model/spaces';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { PillTabsScroller } from '@/ui/pill-tabs-scroller';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';

/** Stores which space is selected for a new group. Without `initialSpaceId`, starts with the active space. */
export function useSpaceChoice(initialSpaceId?: string) {
  const [selectedId, select] = useState(() => initialSpaceId || useSpacesStore.getState().activeSpaceId);
  return { selectedId, select, nonGlobalId: nonGlobalSpaceId({ spaceId: selectedId }) ?? undefined };
}

interface SpaceChoiceProps {
  selectedId: string;
  select(spaceId: string): void;
}

export function SpaceChoice({ selectedId, select }: SpaceChoiceProps) {
  const styles = useStyles();
  const spaces = useSpacesStore((state) => state.spaces);
  const names = useSpacesStore((state) => state.spaceNames);
  if (spaces.length < 2) return null;
  return (
    <View style={styles.choice}>
      <Text style={styles.label}>Пространство</Text>
      <PillTabsScroller fullBleed keyboardShouldPersistTaps="handled" contentContainerStyle={styles.chips}>
        {spaces.map(({ id }) => (
          <Pressable
            key={id}
            style={pressFade([styles.chip, id === selectedId && styles.selectedChip])}
            accessibilityRole="radio"
            aria-checked={id === selectedId}
            onPress={() => select(id)}
          >
            <Text style={[styles.text, id === selectedId && styles.selectedText]} numberOfLines={1}>
              {id === LEGACY_SPACE_ID ? 'Глобал' : names[id] || 'Пространство'}
            </Text>
          </Pressable>
        ))}
      </PillTabsScroller>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  choice: { gap: 8 },
  label: { marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, fontWeight: '600' },
  chips: { gap: 8 },
  chip: {
    minHeight: 34,
    maxWidth: 200,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: 17,
    backgroundColor: colors.fillSubtle,
  },
  selectedChip: { backgroundColor: colors.accent },
  text: { color: colors.text, fontSize: 14, lineHeight: 18 },
  selectedText: { color: colors.onAccent, fontWeight: '600' },
}));
