import { use } from 'react';
import { ownUserId } from '@/core/this-account';
import { contactCardHeight } from '@/features/cards/contact-card-size';
import { ContactCardView } from '@/features/cards/contact-card-view';
import { HoldingContext, Pickable } from '../bubble/bubble-button';
import type { ContentProps, ContentView } from '../bubble/content-view';

export const contactView: ContentView = {
  Body: ContactBody,
  height: ({ contact }) => (contact ? contactCardHeight(contact, ownUserId()) : 0),
};

function ContactBody({ row, ownSide }: ContentProps) {
  const onLongPress = use(HoldingContext);
  if (!row.contact) return null;
  return (
    <Pickable>
      <ContactCardView card={row.contact} own={ownSide} onLongPress={onLongPress} />
    </Pickable>
  );
}
