import { FlatList, Pressable, View } from 'react-native';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ComposerDocument } from '../composer-document';
import { useCommandRows } from './command-rows';
import { useInlineRows } from './inline-rows';
import { useMentionRows } from './mention-rows';
import type { SuggestionRow } from './suggestion-row';

/** Completes what is being typed: names, commands, and what bots answer. */
export function SuggestionPanel({ message }: { message: ComposerDocument }) {
  const styles = useStyles();
  const rows = [...useInlineRows(message), ...useMentionRows(message), ...useCommandRows(message)];
  if (rows.length === 0) return null;
  return (
    <View {...keepFocusOnPress} style={styles.panel}>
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
