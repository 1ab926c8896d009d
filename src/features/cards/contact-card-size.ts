import type { ContactCard } from '@/model/contents/contact';

/** Heights of the parts of a card. */
export const CONTACT_CARD = { avatar: 44, head: 52, line: 32, aboveActions: 4, actions: 40, bottom: 2 };

export const canMessageCardOwner = ({ userId, phones }: ContactCard, viewerId: string | null) =>
  userId ? userId !== viewerId : phones.length > 0;

export const canSaveCard = ({ phones, emails }: ContactCard) => phones.length + emails.length > 0;

export function contactCardHeight(card: ContactCard, viewerId: string | null): number {
  const { head, line, aboveActions, actions, bottom } = CONTACT_CARD;
  const hasActions = canMessageCardOwner(card, viewerId) || canSaveCard(card);
  const linesHeight = (card.phones.length + card.emails.length) * line;
  return head + linesHeight + (hasActions ? aboveActions + actions : 0) + bottom;
}
