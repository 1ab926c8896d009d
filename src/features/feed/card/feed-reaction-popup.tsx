import { useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { GrowingReactions } from '@/features/emoji/reactions/growing-reactions';
import { usePickerGrowth } from '@/features/emoji/reactions/use-picker-growth';
import { REACTION_EMOJI } from '@/features/emoji/reactions/vocabulary';
import type { FeedItem } from '@/model/types/feed';
import { ModalWindow } from '@/ui/modal-window';
import { Outside } from '@/ui/outside';
import { placeReactions } from './reaction-place';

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
  const growth = usePickerGrowth();
  const leave = () => (growth.isOpen ? growth.toggle() : onClose());
  const react = (emoji: string) => {
    onReact(item, emoji);
    onClose();
  };
  return (
    <ModalWindow label="Реакция" animationType="fade" onRequestClose={leave}>
      <Outside style={{ flex: 1, backgroundColor: 'rgba(0,0,0,0.35)' }} onPress={leave} />
      <GrowingReactions
        {...placeReactions(anchorY, { ...useWindowDimensions(), insets })}
        growth={growth}
        ownEmoji={ownEmoji}
        alsoLearned={REACTION_EMOJI}
        onReact={react}
      />
    </ModalWindow>
  );
}
