import { View } from 'react-native';
import { ownUserId } from '@/core/this-account';
import { contactCardHeight } from '@/features/cards/contact-card-size';
import { ContactCardView } from '@/features/cards/contact-card-view';
import { useSelectingPress } from '../bubble/use-row-presses';
import { useChatState } from '../contract';
import type { ContentProps, ContentView } from './view';

export const contactView: ContentView = {
  Body: ContactBody,
  height: ({ contact }) => (contact ? contactCardHeight(contact, ownUserId()) : 0),
};

function ContactBody({ row, ownSide }: ContentProps) {
  const selecting = useChatState((state) => state.selectedIds !== null);
  const onLongPress = useSelectingPress(row);
  if (!row.contact) return null;
  return (
    <View pointerEvents={selecting ? 'none' : 'auto'}>
      <ContactCardView card={row.contact} own={ownSide} onLongPress={onLongPress} />
    </View>
  );
}
