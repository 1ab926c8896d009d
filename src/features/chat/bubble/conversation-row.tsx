import { useRef } from 'react';
import { type GestureResponderEvent, Pressable, View } from 'react-native';
import { getAvatarColor } from '@/messaging/people';
import type { MessageRow } from '@/messaging/types';
import { useThemeStore } from '@/store/theme-store';
import { Avatar } from '@/ui/avatar';
import { isMouseDevice, rightClick } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { openMessageMenu } from '../actions/open-menu';
import { toggleReaction } from '../actions/react';
import { enterSelection, toggleSelected } from '../actions/select';
import { useChatState, useChatView } from '../contract';
import { SwipeToReply } from '../message-menu/swipe-to-reply';
import { MessageBubble } from './message-bubble';
import { SelectionMark } from './selection-mark';
import { SystemNotice } from './system-notice';

/** A second tap within this time reacts; a single one opens the menu after it. */
const DOUBLE_TAP_MS = 300;
const TAP_SLOP = 10;

/** One message of the timeline, or one notice. */
export function ConversationRow({ row }: { row: MessageRow }) {
  return row.systemNoticeType ? <SystemNotice row={row} /> : <MessageLine row={row} />;
}

function MessageLine({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const isPost = useChatState(({ detail }) => Boolean(detail?.isChannel));
  const isGroup = useChatState(
    ({ detail }) => detail?.type === 'group' && !detail.isChannel && !detail.isSaved,
  );
  const presses = usePresses(row);
  const ownSide = row.isOwn && !isPost;
  const withAvatar = isGroup && !row.isOwn && row.senderId !== null;
  return (
    <SwipeToReply row={row}>
      <Pressable style={[styles.line, ownSide ? styles.own : styles.other]} accessible={false} {...presses}>
        <SelectionMark row={row} />
        {withAvatar ? <SenderAvatar senderId={row.senderId!} /> : null}
        <View style={styles.bubble}>
          <MessageBubble row={row} ownSide={ownSide} withSender={withAvatar} />
        </View>
      </Pressable>
    </SwipeToReply>
  );
}

function SenderAvatar({ senderId }: { senderId: string }) {
  const name = useChatState(({ people }) => people.names[senderId]);
  const uri = useChatState(({ people }) => people.avatars[senderId]);
  const isBot = useChatState(({ people }) => people.botIds.has(senderId));
  return <Avatar size={50} name={name ?? '?'} color={getAvatarColor(senderId)} uri={uri} botBadge={isBot} />;
}

/** What taps, clicks and long presses on a message do. */
function usePresses(row: MessageRow) {
  const view = useChatView();
  const selecting = useChatState((state) => state.selectedIds !== null);
  const quickEmoji = useThemeStore((state) => (state.quickReactionEnabled ? state.quickReactionEmoji : null));
  const tap = useRef<{ at: number; x: number; y: number; timer?: ReturnType<typeof setTimeout> }>({
    at: 0,
    x: 0,
    y: 0,
  });

  if (selecting) return { onPress: () => toggleSelected(view, row) };
  const reactsTo = quickEmoji && row.messageId && !row.isDeleted ? quickEmoji : null;

  const onPress = (event: GestureResponderEvent) => {
    const { pageX, pageY } = event.nativeEvent;
    const now = Date.now();
    const moved = Math.abs(pageX - tap.current.x) > TAP_SLOP || Math.abs(pageY - tap.current.y) > TAP_SLOP;
    if (moved && !isMouseDevice()) return;
    if (reactsTo && now - tap.current.at < DOUBLE_TAP_MS) {
      clearTimeout(tap.current.timer);
      tap.current.at = 0;
      void toggleReaction(view, row, reactsTo);
      return;
    }
    tap.current.at = now;
    if (isMouseDevice()) return; // the menu is on the other button
    const open = () => openMessageMenu(view, row, { pageX, pageY });
    if (reactsTo) tap.current.timer = setTimeout(open, DOUBLE_TAP_MS);
    else open();
  };
  return {
    onPressIn: ({ nativeEvent }: GestureResponderEvent) => {
      tap.current.x = nativeEvent.pageX;
      tap.current.y = nativeEvent.pageY;
    },
    onPress,
    onLongPress: isMouseDevice() ? undefined : () => enterSelection(view, row),
    ...rightClick((place) => openMessageMenu(view, row, place)),
  };
}

const useStyles = makeStyles(() => ({
  line: { flexDirection: 'row', alignItems: 'flex-end', gap: 6, paddingHorizontal: 12, marginVertical: 4 },
  own: { justifyContent: 'flex-end' },
  other: { justifyContent: 'flex-start' },
  bubble: { flexShrink: 1 },
}));
