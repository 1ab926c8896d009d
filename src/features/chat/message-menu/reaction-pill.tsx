import { Pressable, Text, View } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';
import { makeStyles } from '@/ui/theme/make-styles';
import { closeMessageMenu } from '../actions/open-menu';
import { ownReaction, QUICK_REACTIONS, toggleReaction } from '../actions/react';
import { useChatView } from '../contract';
import type { MenuLayout } from './menu-layout';

export function ReactionPill({ row, place }: { row: MessageRow; place: MenuLayout['pill'] }) {
  const styles = useStyles();
  const view = useChatView();
  const own = ownReaction(row);
  const react = (emoji: string) => {
    closeMessageMenu(view);
    void toggleReaction(view, row, emoji);
  };
  return (
    <View style={[styles.pill, place]}>
      {QUICK_REACTIONS.map((emoji) => (
        <Pressable
          key={emoji}
          accessibilityRole="button"
          accessibilityLabel={`Реакция ${emoji}`}
          accessibilityState={{ selected: emoji === own }}
          aria-pressed={emoji === own}
          style={({ pressed }) => [styles.reaction, (pressed || emoji === own) && styles.chosen]}
          onPress={() => react(emoji)}
        >
          <Text style={styles.emoji}>{emoji}</Text>
        </Pressable>
      ))}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  pill: {
    position: 'absolute',
    height: 56,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-around',
    paddingHorizontal: 8,
    borderRadius: 28,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 8px 28px rgba(0,0,0,0.28)',
  },
  reaction: { width: 42, height: 42, alignItems: 'center', justifyContent: 'center', borderRadius: 21 },
  chosen: { backgroundColor: colors.fillSubtle },
  emoji: { fontSize: 26, lineHeight: 32 },
}));
