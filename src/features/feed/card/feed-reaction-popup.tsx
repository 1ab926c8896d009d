import { useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ExpandableReactions } from '@/features/emoji/reactions/expandable-reactions';
import { REACTION_EMOJI } from '@/features/emoji/reactions/reaction-emojis';
import { usePickerExpansion } from '@/features/emoji/reactions/use-picker-expansion';
import type { FeedItem } from '@/model/types/feed';
import { Backdrop } from '@/ui/backdrop';
import { ModalWindow } from '@/ui/modal-window';
import { positionReactionPicker } from './reaction-picker-position';

interface FeedReactionPopupProps {
  /** The entry to react to. The popup is open while this is set. */
  item: FeedItem | null;
  /** Position in the window of the button that opened it. */
  anchorY: number;
  ownEmoji: string | null;
  /** Called with the same emoji again to remove the reaction. */
  onReact(item: FeedItem, emoji: string): void;
  onClose(): void;
}

export function FeedReactionPopup({ item, ...props }: FeedReactionPopupProps) {
  return item ? <OpenPopup {...props} item={item} /> : null;
}

function OpenPopup({
  item,
  anchorY,
  ownEmoji,
  onReact,
  onClose,
}: FeedReactionPopupProps & { item: FeedItem }) {
  const insets = useSafeAreaInsets();
  const expansion = usePickerExpansion();
  const collapseOrClose = () => (expansion.isExpanded ? expansion.toggle() : onClose());
  const react = (emoji: string) => {
    onReact(item, emoji);
    onClose();
  };
  return (
    <ModalWindow label="Реакция" animationType="fade" onRequestClose={collapseOrClose}>
      <Backdrop style={{ flex: 1, backgroundColor: 'rgba(0,0,0,0.35)' }} onPress={collapseOrClose} />
      <ExpandableReactions
        {...positionReactionPicker(anchorY, { ...useWindowDimensions(), insets })}
        expansion={expansion}
        ownEmoji={ownEmoji}
        extraReactions={REACTION_EMOJI}
        onReact={react}
      />
    </ModalWindow>
  );
}
