import { Feather, MaterialCommunityIcons } from '@expo/vector-icons';
import { useState } from 'react';
import { Pressable, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatClockTime } from '@/messaging/people';
import { useMessageStore } from '@/store/message-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { closeMessageMenu } from '../actions/open-menu';
import { ownReaction, QUICK_REACTIONS, toggleReaction } from '../actions/react';
import { hasRead } from '../bubble/receipt';
import { type MessageMenuTarget, useChatState, useChatView } from '../contract';
import { type MenuItem, menuItems } from './menu-items';
import { layoutMenu } from './menu-layout';
import { messageRights } from './message-rights';
import { ReadByList } from './read-by-list';

/** Room kept for the composer. */
const BOTTOM_ROOM = 72;

/** The menu of one message, over the whole chat. */
export function MessageMenuLayer() {
  const menu = useChatState((state) => state.menu);
  return menu ? <OpenMenu key={menu.row.key} target={menu} /> : null;
}

function OpenMenu({ target }: { target: MessageMenuTarget }) {
  const styles = useStyles();
  const view = useChatView();
  const { top, bottom } = useSafeAreaInsets();
  const [frame, setFrame] = useState<{ x: number; y: number; width: number; height: number } | null>(null);
  const { row, pageX, pageY, selectedText } = target;
  const items = menuItems(view, row, selectedText);
  const canReact = messageRights(row, view.store.getState().detail).react;
  const layout =
    frame &&
    layoutMenu(
      { x: pageX === null ? null : pageX - frame.x, y: pageY === null ? null : pageY - frame.y },
      items.length,
      canReact,
      {
        width: frame.width,
        top: top + CHAT_CHROME_HEADER_HEIGHT,
        bottom: frame.height - bottom - BOTTOM_ROOM,
      },
    );

  return (
    <View
      style={styles.layer}
      accessibilityViewIsModal
      ref={(layer) => {
        // In the pane beside the list the press point counts from the window, the menu from the pane.
        if (layer && !frame)
          layer.measureInWindow((x, y, width, height) => setFrame({ x, y, width, height }));
      }}
    >
      <Pressable
        style={styles.outside}
        accessibilityRole="button"
        accessibilityLabel="Закрыть меню"
        onPress={() => closeMessageMenu(view)}
      />
      {layout && canReact ? <ReactionPill target={target} place={layout.pill} /> : null}
      {layout ? (
        <View style={[styles.card, layout.card]} accessibilityRole="menu">
          <ScrollView>
            <ReadTime target={target} />
            {items.map((item) => (
              <MenuRow key={item.label} item={item} />
            ))}
            <ReadByList row={row} />
          </ScrollView>
        </View>
      ) : null}
    </View>
  );
}

function MenuRow({ item }: { item: MenuItem }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color = item.destructive ? colors.danger : colors.text;
  return (
    <Pressable
      accessibilityRole="menuitem"
      style={({ pressed }) => [styles.item, pressed && styles.pressed]}
      onPress={item.onPress}
    >
      <Feather name={item.icon} size={20} color={color} />
      <Text style={[styles.itemText, { color }]}>{item.label}</Text>
    </Pressable>
  );
}

function ReactionPill({
  target,
  place,
}: {
  target: MessageMenuTarget;
  place: { left: number; top: number; width: number };
}) {
  const styles = useStyles();
  const view = useChatView();
  const own = ownReaction(target.row);
  const react = (emoji: string) => {
    closeMessageMenu(view);
    void toggleReaction(view, target.row, emoji);
  };
  return (
    <View style={[styles.pill, place]}>
      {QUICK_REACTIONS.map((emoji) => (
        <Pressable
          key={emoji}
          accessibilityRole="button"
          accessibilityLabel={`Реакция ${emoji}`}
          accessibilityState={{ selected: emoji === own }}
          style={[styles.reaction, emoji === own && styles.ownReaction]}
          onPress={() => react(emoji)}
        >
          <Text style={styles.emoji}>{emoji}</Text>
        </Pressable>
      ))}
    </View>
  );
}

/** In a direct chat: when the other person read an own message. */
function ReadTime({ target }: { target: MessageMenuTarget }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { chatId } = useChatView();
  const peerId = useChatState(({ detail }) =>
    detail?.type === 'direct' ? detail.participant?.id : undefined,
  );
  const cursor = useMessageStore((state) => state.readCursorsByConversation[chatId]?.[peerId ?? '']);
  const { isOwn, sequence } = target.row;
  if (!isOwn || !sequence || !cursor?.readAt || !hasRead(cursor, sequence)) return null;
  return (
    <View style={styles.readTime}>
      <MaterialCommunityIcons name="check-all" size={18} color={colors.accent} />
      <Text style={styles.readTimeText}>Прочитано в {formatClockTime(cursor.readAt)}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: 30 },
  outside: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    backgroundColor: 'rgba(0,0,0,0.22)',
  },
  card: {
    position: 'absolute',
    overflow: 'hidden',
    paddingVertical: 8,
    borderRadius: 16,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 8px 28px rgba(0,0,0,0.28)',
  },
  item: { flexDirection: 'row', alignItems: 'center', gap: 14, minHeight: 48, paddingHorizontal: 20 },
  pressed: { backgroundColor: colors.fillSubtle },
  itemText: { flex: 1, fontSize: 16 },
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
  ownReaction: { backgroundColor: colors.fillSubtle },
  emoji: { fontSize: 26, lineHeight: 32 },
  readTime: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    height: 42,
    paddingHorizontal: 20,
    borderBottomWidth: 1,
    borderBottomColor: colors.divider,
  },
  readTimeText: { color: colors.textSecondary, fontSize: 14 },
}));
