import type Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { type GestureResponderEvent, View, type ViewProps } from 'react-native';
import { kindAllows } from '@/model/message-content';
import type { MessageRow } from '@/model/types/timeline';
import { IconButton } from '@/ui/icon-button';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useHasRendered } from '@/ui/use-has-rendered';
import { useCanReply } from '../actions/can-write';
import { forwardMessage } from '../actions/forward';
import { openMessageMenu } from '../actions/open-menu';
import { beginReply } from '../actions/reply-edit';
import { formatShareText, shareMessageOutside } from '../actions/share-outside';
import { useChatState, useChatView } from '../chat-view';
import { getSelectedTextInMessage } from '../text/selected-text';
import { useSideActionsFit } from './bubble-width';

/** The stylesheet of the web timeline selects by this attribute. */
const SHOW_ON_HOVER = { dataSet: { sideActions: '' } } as ViewProps;

/**
 * Buttons beside a bubble: to forward and share posts, and to reply and open the menu with a mouse, which can
 * neither swipe nor long-press.
 */
export function SideActions({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const view = useChatView();
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  const isPost = useChatState(({ detail }) => Boolean(detail?.isChannel));
  const hasRendered = useHasRendered(); // the message itself renders first
  const hasSpace = useSideActionsFit();
  if (isSelecting || !row.messageId || row.isDeleted) return null;
  // The buttons render together with their post: their column can be taller, and would move the messages.
  if (!isMouseDevice())
    return isPost ? (
      <View style={styles.column}>
        <PostActions row={row} />
      </View>
    ) : null;
  if (!hasRendered || !hasSpace) return null;
  const openMenu = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) =>
    openMessageMenu(view, row, pageX ? { pageX, pageY } : null); // keyboard presses have no coordinates
  return (
    <View style={styles.line} {...SHOW_ON_HOVER}>
      {isPost ? <PostActions row={row} /> : <ReplyAction row={row} />}
      <SideButton icon="more-horizontal" label="Меню сообщения" onPress={openMenu} />
    </View>
  );
}

function ReplyAction({ row }: { row: MessageRow }) {
  const view = useChatView();
  const canReply = useCanReply(row);
  if (!canReply) return null;
  const reply = () => beginReply(view, row, getSelectedTextInMessage(row));
  return <SideButton icon="corner-up-left" label="Ответить" onPress={reply} />;
}

function PostActions({ row }: { row: MessageRow }) {
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  return (
    <>
      {kindAllows(row).forward ? (
        <SideButton icon="corner-up-right" label="Переслать" onPress={() => forwardMessage(view, row)} />
      ) : null}
      {formatShareText(row, detail) ? (
        <SideButton icon="share" label="Поделиться" onPress={() => shareMessageOutside(row, detail)} />
      ) : null}
    </>
  );
}

interface SideButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  onPress(event: GestureResponderEvent): void;
}

function SideButton({ icon, label, onPress }: SideButtonProps) {
  return (
    <IconButton
      icon={icon}
      size={17}
      color="#FFFFFF"
      keepsFocus
      label={label}
      backgroundSize={34}
      backgroundColor="rgba(0,0,0,0.38)"
      onPress={onPress}
    />
  );
}

const useStyles = makeStyles(() => ({
  line: { flexDirection: 'row', gap: 6 },
  column: { gap: 6 },
}));
