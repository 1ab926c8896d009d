import { FlatList, Pressable, type StyleProp, View, type ViewStyle } from 'react-native';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import type { SuggestionRow } from './suggestion-row';

/** Stands above the text that its rows complete. */
export function SuggestionList({ rows, style }: { rows: SuggestionRow[]; style?: StyleProp<ViewStyle> }) {
  const styles = useStyles();
  if (rows.length === 0) return null;
  return (
    <View {...keepFocusOnPress} style={[styles.panel, style]}>
      <FlatList
        data={rows}
        renderItem={renderRow}
        keyboardShouldPersistTaps="always"
        // A group may have thousands of members.
        initialNumToRender={6}
        windowSize={3}
      />
    </View>
  );
}

const renderRow = ({ item }: { item: SuggestionRow }) => <Row {...item} />;

function Row({ draw, onChoose }: SuggestionRow) {
  const styles = useStyles();
  if (!onChoose) return <View style={styles.row}>{draw()}</View>;
  return (
    <Pressable
      accessibilityRole="button"
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      onPress={onChoose}
    >
      {draw()}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  panel: { maxHeight: 232, borderBottomWidth: 1, borderBottomColor: colors.border },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 44,
    paddingHorizontal: 14,
    paddingVertical: 4,
  },
  pressed: { backgroundColor: colors.fillSubtle },
}));
