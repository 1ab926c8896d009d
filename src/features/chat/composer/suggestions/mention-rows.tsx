import { useSyncExternalStore } from 'react';
import { ownUserId } from '@/core/this-account';
import { getMentionToken } from '@/model/people';
import { useContactsStore } from '@/store/contacts-store';
import { useChatState } from '../../contract';
import type { ComposerDocument } from '../composer-document';
import { MentionedPerson } from './mentioned-person';
import type { SuggestionRow } from './suggestion-row';
import { matchMentions, typedMention } from './typed';

/** The members of a group whose name is begun behind an "@". */
export function useMentionRows(message: ComposerDocument): SuggestionRow[] {
  const members = useChatState(({ detail }) => (detail?.type === 'group' ? detail.members : undefined));
  const query = useSyncExternalStore(message.subscribe, () => typedMention(message));
  const contactsById = useContactsStore((state) => state.contactsById);
  if (!members || query === null) return [];
  const ownId = ownUserId();
  const others = members.flatMap(({ user }) => (user.id === ownId ? [] : user));
  return matchMentions(query, others, contactsById).map((user) => ({
    key: user.id,
    draw: () => <MentionedPerson user={user} contact={contactsById[user.id]} />,
    onChoose: () => message.complete(`@${query}`, `@${getMentionToken(user)} `),
  }));
}
