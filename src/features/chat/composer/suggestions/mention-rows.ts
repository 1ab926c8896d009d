import { useSyncExternalStore } from 'react';
import { ownUserId } from '@/core/current-account';
import { useContactsStore } from '@/store/contacts-store';
import { useChatState } from '../../chat-view';
import type { ComposerDocument } from '../composer-document';
import { createMentionRows } from './create-mention-rows';
import type { SuggestionRow } from './suggestion-row';
import { getTypedMention } from './typed-text';

/** Suggests group members whose name is being typed after an "@". */
export function useMentionRows(message: ComposerDocument): SuggestionRow[] {
  const members = useChatState(({ detail }) => (detail?.type === 'group' ? detail.members : undefined));
  const query = useSyncExternalStore(message.subscribe, () => getTypedMention(message));
  const contactsById = useContactsStore((state) => state.contactsById);
  if (!members || query === null) return [];
  const ownId = ownUserId();
  const others = members.flatMap(({ user }) => (user.id === ownId ? [] : user));
  return createMentionRows(query, others, contactsById, (mention) => message.complete(`@${query}`, mention));
}
