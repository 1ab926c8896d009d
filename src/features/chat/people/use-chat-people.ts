import { useEffect, useRef } from 'react';
import { shallow } from 'zustand/shallow';
import { getPublicProfile } from '@/api/users-api';
import { ownUserId } from '@/core/current-account';
import { type MemberTag, resolveEffectiveMemberTag } from '@/features/communities/members/member-tags';
import { useSpaceTags } from '@/features/groups/details/use-space-tags';
import { getMentionToken, resolveAvatarUri, resolveContactName } from '@/model/people';
import type { ConversationDetail } from '@/model/types/chats';
import type { Contact, UserSummary } from '@/model/types/people';
import { isRetriableRequestFailure } from '@/session/api-client';
import { useContactsStore } from '@/store/contacts-store';
import { useMessageStore } from '@/store/message-store';
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { type ChatPeople, EMPTY_PEOPLE, useChatState, useChatView } from '../chat-view';

/** Returns everyone named in the chat's details, as named in the user's contacts. */
export function buildChatPeople(
  detail: ConversationDetail | null,
  contacts: ReadonlyMap<string, Contact>,
  spaceTags: ReadonlyMap<string, string | null>,
): ChatPeople {
  if (!detail) return EMPTY_PEOPLE;
  const people = {
    names: {} as Record<string, string>,
    avatars: {} as Record<string, string | null>,
    tags: {} as Record<string, MemberTag>,
    botIds: new Set<string>(),
    mentions: {} as Record<string, string>,
  };
  const add = (user: UserSummary) => {
    const contact = contacts.get(user.id);
    people.names[user.id] = resolveContactName(user, contact?.displayAlias);
    people.avatars[user.id] = resolveAvatarUri(user, contact?.customPhotoUri);
    if (user.isBot) people.botIds.add(user.id);
  };
  if (detail.participant) add(detail.participant);
  for (const member of detail.members ?? []) {
    add(member.user);
    const tag = resolveEffectiveMemberTag(member, spaceTags.get(member.userId));
    if (tag) people.tags[member.userId] = tag;
    const token = getMentionToken(member.user);
    if (detail.type === 'group' && token) people.mentions[token.toLowerCase()] = member.userId;
  }
  return people;
}

const indexById = (contacts: Contact[]) => new Map(contacts.map((contact) => [contact.id, contact]));

/** Returns the people for the first frame. The server's response rarely changes them. */
export const getInitialPeople = (detail: ConversationDetail | null) =>
  buildChatPeople(detail, indexById(useContactsStore.getState().contacts), new Map());

const reuseIfEqual = <T extends object>(previous: T | undefined, next: T): T =>
  previous && shallow(previous, next) ? previous : next;

/** Keeps unchanged parts as the same objects, because every visible message depends on them. */
export function updatePeople(previous: ChatPeople, next: ChatPeople): ChatPeople {
  const tags = Object.entries(next.tags).map(([id, tag]) => [id, reuseIfEqual(previous.tags[id], tag)]);
  return reuseIfEqual(previous, {
    // Names that were loaded separately are kept, unless the chat now includes them.
    names: reuseIfEqual(previous.names, { ...previous.names, ...next.names }),
    avatars: reuseIfEqual(previous.avatars, { ...previous.avatars, ...next.avatars }),
    tags: reuseIfEqual(previous.tags, Object.fromEntries(tags)),
    botIds: reuseIfEqual(previous.botIds, next.botIds),
    mentions: reuseIfEqual(previous.mentions, next.mentions),
  });
}

export function useChatPeople() {
  const view = useChatView();
  const detail = useChatState((state) => state.detail);
  const contacts = useContactsStore((state) => state.contacts);
  const spaceTags = useSpaceTags(detail?.type === 'group' ? detail.spaceId : null);
  useEffect(() => {
    view.store.setState(({ people }) => ({
      people: updatePeople(people, buildChatPeople(detail, indexById(contacts), spaceTags)),
    }));
  }, [view, detail, contacts, spaceTags]);
  useLoadNonMemberNames();
}

/** Commenters, authors of forwarded messages and people who have left need not be members. */
function useLoadNonMemberNames() {
  const view = useChatView();
  // Before the members have loaded, every sender in a group would look like a non-member.
  const hasMembers = useChatState(
    ({ detail }) =>
      detail?.type === 'group' && (detail.isDiscussionThread || Boolean(detail.members?.length)),
  );
  const rows = useMessageStore((state) => state.byConversation[view.chatId]?.rows);
  const parent = useChatState(({ discussionParent }) => discussionParent);
  // Channel posts do not name their author.
  const parentRows = parent && !parent.chat?.isChannel ? [parent.row] : [];
  const authorIds = [...parentRows, ...(rows ?? [])].flatMap((row) => [
    row.forwardedFromSenderId,
    hasMembers && !row.isOwn ? row.senderId : null,
  ]);
  useLoadMissingNames(authorIds);
}

const MAX_CONCURRENT_REQUESTS = 6;

/** Requests the names that the chat does not include, once each. */
export function useLoadMissingNames(userIds: (string | null)[]) {
  const view = useChatView();
  const requestedIds = useRef(new Set<string>());
  useEffect(() => {
    const { names } = view.store.getState().people;
    const ownId = ownUserId();
    let isCancelled = false;
    void forEachConcurrent([...new Set(userIds)], MAX_CONCURRENT_REQUESTS, async (id) => {
      if (isCancelled || !id || id === ownId || names[id] || requestedIds.current.has(id)) return;
      requestedIds.current.add(id);
      const contact = useContactsStore.getState().contactsById[id];
      await getPublicProfile(id).then(
        (profile) =>
          view.store.setState(({ people }) => ({
            people: {
              ...people,
              names: { ...people.names, [id]: resolveContactName(profile, contact?.displayAlias) },
              avatars: { ...people.avatars, [id]: resolveAvatarUri(profile, contact?.customPhotoUri) },
            },
          })),
        (reason) => {
          // Displayed without a name. The next call retries, unless the person no longer exists.
          if (isRetriableRequestFailure(reason)) requestedIds.current.delete(id);
        },
      );
    });
    return () => {
      isCancelled = true; // otherwise loading the names of a thousand voters would delay other requests
    };
  }, [view, userIds]);
}
