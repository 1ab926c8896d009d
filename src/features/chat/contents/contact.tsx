import { use } from 'react';
import { ownUserId } from '@/core/current-account';
import { contactCardHeight } from '@/features/cards/contact-card-size';
import { ContactCardView } from '@/features/cards/contact-card-view';
import { DisabledWhileSelecting, LongPressContext } from '../bubble/bubble-button';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';

export const contactRenderer: MessageRenderer = {
  Body: ContactBody,
  height: ({ contact }) => (contact ? contactCardHeight(contact, ownUserId()) : 0),
};

function ContactBody({ row, ownSide }: ContentProps) {
  const onLongPress = use(LongPressContext);
  if (!row.contact) return null;
  return (
    <DisabledWhileSelecting>
      <ContactCardView card={row.contact} own={ownSide} onLongPress={onLongPress} />
    </DisabledWhileSelecting>
  );
}
