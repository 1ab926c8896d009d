import { useState } from 'react';
import { AccountChangedError } from '@/core/current-account';
import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { MemberRole } from '@/model/types/chats';
import { useContactsStore } from '@/store/contacts-store';
import { toast } from '@/store/toast';
import type { Community, Member } from './community';

/** Actions on the members of a group, channel or space. `error` is the latest failure. */
export function useMemberActions<M extends Member, Right extends string>(community: Community<M, Right>) {
  const [busyId, setBusyId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  /** `id` is the member whose row shows a spinner meanwhile. */
  const run = async (
    action: () => Promise<unknown>,
    failure: string | ((reason: unknown) => string),
    id: string | null = null,
  ) => {
    setError(null);
    if (id) setBusyId(id);
    await action().catch((reason) => {
      if (reason instanceof AccountChangedError) return;
      const text = typeof failure === 'function' ? failure(reason) : failure;
      setError(text);
      toast(text); // the error line above the list may be scrolled out of view
    });
    if (id) setBusyId(null);
  };
  return {
    busyId,
    error,
    setError,
    run,
    changeRole: (userId: string, role: MemberRole) =>
      run(
        async () => community.updateDisplayedMember(await community.setRole(userId, role)),
        (reason) => community.getErrorText(reason, 'changeRole'),
        userId,
      ),
    remove: (userId: string) =>
      run(
        async () => {
          await community.remove(userId);
          community.removeDisplayedMember(userId);
        },
        (reason) => community.getErrorText(reason, 'removeMember'),
      ),
    openChat: (userId: string) =>
      run(() => openOrDraftDirectChat(userId, community.spaceId), 'Не удалось открыть чат'),
    addContact: (userId: string) =>
      run(() => useContactsStore.getState().add(userId), 'Не удалось выполнить действие'),
  };
}

export type MemberActions = ReturnType<typeof useMemberActions>;
