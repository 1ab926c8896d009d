import { useEffect, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ExpandableReactions } from '@/features/emoji/reactions/expandable-reactions';
import { type PickerExpansion, usePickerExpansion } from '@/features/emoji/reactions/use-picker-expansion';
import { Layer } from '@/ui/layer';
import { CHAT_CHROME_HEADER_HEIGHT } from '@/ui/wide-layout';
import { getMessagePermissions } from '../actions/message-permissions';
import { closeMessageMenu } from '../actions/open-menu';
import { getOwnReaction, toggleReaction } from '../actions/react';
import { type MessageMenuTarget, useChatState, useChatView } from '../chat-view';
import { useKeyboardTop } from '../keyboard/use-keyboard-top';
import { MenuCard } from './menu-card';
import { getMenuItems } from './menu-items';
import { layoutMenu } from './menu-layout';
import { READ_TIME_HEIGHT, useReadTime } from './read-time';
import { useReaders } from './readers';

/** Reserved for the composer, as long as the items do not need it. */
const BOTTOM_SPACE = 72;
const EDGE = 8;

interface Frame {
  x: number;
  y: number;
  width: number;
  height: number;
}

export function MessageMenuLayer() {
  const menu = useChatState((state) => state.menu);
  return menu ? <OpenMenu key={menu.row.key} target={menu} /> : null;
}

function OpenMenu({ target }: { target: MessageMenuTarget }) {
  const view = useChatView();
  const [frame, setFrame] = useState<Frame | null>(null);
  const expansion = usePickerExpansion();
  const closeOrCollapse = () => (expansion.isExpanded ? expansion.toggle() : closeMessageMenu(view));
  return (
    <View
      style={styles.layer}
      ref={(layer) => {
        // In the pane beside the list, presses are relative to the window, the menu is relative to the pane.
        if (layer && !frame)
          layer.measureInWindow((x, y, width, height) => setFrame({ x, y, width, height }));
      }}
    >
      <Layer onLeave={closeOrCollapse} backdropLabel="Закрыть меню" backdropOpacity={0.22}>
        {frame ? <PlacedMenu target={target} frame={frame} expansion={expansion} /> : null}
      </Layer>
    </View>
  );
}

interface PlacedMenuProps {
  target: MessageMenuTarget;
  frame: Frame;
  expansion: PickerExpansion;
}

function PlacedMenu({ target, frame, expansion }: PlacedMenuProps) {
  const view = useChatView();
  const insets = useSafeAreaInsets();
  const keyboardTop = useKeyboardTop();
  const { row, pageX, pageY, selectedText } = target;
  const readers = useReaders(row);
  const readTime = useReadTime(row);
  const items = getMenuItems(view, row, { selectedText, hasReaders: readers.length > 0 });
  const canReact = getMessagePermissions(row, view.store.getState().detail).react;

  const layoutAbove = (bottom: number, spare: number) =>
    layoutMenu(
      { x: pageX === null ? null : pageX - frame.x, y: pageY === null ? null : pageY - frame.y },
      {
        items: items.length,
        extraHeight: readTime ? READ_TIME_HEIGHT : 0,
        canReact,
        hasReaders: readers.length > 0,
      },
      { width: frame.width, top: insets.top + CHAT_CHROME_HEADER_HEIGHT, bottom, spare },
    );
  const fullLayout = layoutAbove(frame.height - insets.bottom - BOTTOM_SPACE, BOTTOM_SPACE - EDGE);
  const layout = keyboardTop === null ? fullLayout : layoutAbove(keyboardTop - frame.y, 0);

  // A keyboard that leaves too little space for the items is closed, unless the open emoji picker needs it.
  const isCramped = !expansion.isExpanded && layout.card.maxHeight < fullLayout.card.maxHeight;
  useEffect(() => {
    if (isCramped) Keyboard.dismiss();
  }, [isCramped]);

  const react = (emoji: string) => {
    closeMessageMenu(view);
    void toggleReaction(view, row, emoji);
  };
  const { isExpanded, progress } = expansion;
  const fade = useAnimatedStyle(() => ({ opacity: 1 - progress.get() }));
  return (
    <>
      {canReact ? (
        <ExpandableReactions
          position={layout.pill}
          gridHeight={layout.gridHeight}
          expansion={expansion}
          ownEmoji={getOwnReaction(row)}
          onReact={react}
        />
      ) : null}
      <Animated.View style={[StyleSheet.absoluteFill, fade]} pointerEvents={isExpanded ? 'none' : 'box-none'}>
        <MenuCard items={items} readers={readers} readTime={readTime} layout={layout} />
      </Animated.View>
    </>
  );
}

const styles = StyleSheet.create({ layer: { ...StyleSheet.absoluteFill, zIndex: 30 } });
