import Feather from '@expo/vector-icons/Feather';
import { type ComponentProps, useDeferredValue } from 'react';
import { type GestureResponderEvent, Pressable, View, type ViewProps } from 'react-native';
import type { MessageRow } from '@/model/types/timeline';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { canReply } from '../actions/message-rights';
import { openMessageMenu } from '../actions/open-menu';
import { beginReply } from '../actions/reply-edit';
import { selectedTextInMessage } from '../actions/selected-text';
import { useChatState, useChatView } from '../contract';

/** The styles of the browser's timeline look for it. */
const SHOWN_UNDER_MOUSE = { dataSet: { sideActions: '' } } as ViewProps;

/** Beside a bubble, where a mouse can neither swipe nor press long. */
export function SideActions({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const view = useChatView();
  const selecting = useChatState((state) => state.selectedIds !== null);
  const mayReply = useChatState(({ detail }) => canReply(row, detail));
  const isDue = useDeferredValue(true, false); // the message itself comes first
  if (!isDue || !isMouseDevice() || selecting || !row.messageId || row.isDeleted) return null;
  const openMenu = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) =>
    openMessageMenu(view, row, pageX ? { pageX, pageY } : null); // the keyboard presses without a place
  return (
    <View style={styles.buttons} {...SHOWN_UNDER_MOUSE}>
      {mayReply ? (
        <SideButton
          icon="corner-up-left"
          label="Ответить"
          onPress={() => beginReply(view, row, selectedTextInMessage(row))}
        />
      ) : null}
      <SideButton icon="more-horizontal" label="Меню сообщения" onPress={openMenu} />
    </View>
  );
}

interface SideButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  onPress(event: GestureResponderEvent): void;
}

function SideButton({ icon, label, onPress }: SideButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...keepFocusOnPress}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={styles.button}
      onPress={onPress}
    >
      <Feather name={icon} size={17} color="#FFFFFF" />
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  buttons: { flexDirection: 'row', gap: 6 },
  button: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 17,
    backgroundColor: 'rgba(0,0,0,0.38)',
  },
}));
