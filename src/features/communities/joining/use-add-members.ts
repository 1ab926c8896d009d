import { useState } from 'react';
import { pluralWord } from '@/model/plural';
import type { UserSummary } from '@/model/types/people';
import { ApiError } from '@/session/api-client';
import { appAlert } from '@/store/alert-store';
import { isInviteRestrictedError, sendInviteLinkMessage } from './invite-restrictions';
import { isSpaceLimitReachedForInviteeError, SPACE_LIMIT_FOR_INVITEE_MESSAGE } from './space-limits';

interface AddMembersOptions {
  target: 'group' | 'space';
  add(userId: string): Promise<void>;
  getErrorText(reason: unknown): string;
  /**
   * Returns the error for adding many people at once when some of them do not allow being added or are at
   * their space limit.
   */
  getNotAddedText(notAddedCount: number, hasSpaceLimit: boolean): string;
  /** Writes the message with the link for a person who does not allow being added. */
  createInviteText(): Promise<string>;
  onAdded?(): void;
}

/** The error affects only this person: already a member, or without a device that could receive the keys. */
const affectsOnlyThisPerson = (reason: unknown) =>
  reason instanceof ApiError && (reason.status === 409 || reason.body?.message === 'E2E_MEMBER_NOT_READY');

/** Adds people one by one or all at once. */
export function useAddMembers(options: AddMembersOptions) {
  const { target, getErrorText, getNotAddedText, createInviteText, onAdded } = options;
  const [addedIds, setAddedIds] = useState<ReadonlySet<string>>(new Set());
  const [addingIds, setAddingIds] = useState<ReadonlySet<string>>(new Set());
  const [isAddingAll, setAddingAll] = useState(false);
  const [restrictedUser, setRestrictedUser] = useState<UserSummary | null>(null);
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string | null>(null);

  /** Returns the error if the person could not be added. */
  const add = async ({ id }: UserSummary): Promise<unknown> => {
    try {
      await options.add(id);
    } catch (reason) {
      return reason;
    }
    setAddedIds((ids) => new Set(ids).add(id));
  };
  const addOne = async (user: UserSummary) => {
    if (addingIds.has(user.id) || addedIds.has(user.id)) return;
    setError(null);
    setAddingIds((ids) => new Set(ids).add(user.id));
    const reason = await add(user);
    setAddingIds((ids) => new Set([...ids].filter((id) => id !== user.id)));
    if (isInviteRestrictedError(reason, target)) setRestrictedUser(user);
    else if (isSpaceLimitReachedForInviteeError(reason)) setError(SPACE_LIMIT_FOR_INVITEE_MESSAGE);
    else if (reason) setError(getErrorText(reason));
    else onAdded?.();
  };
  const addUsers = async (users: UserSummary[]) => {
    if (isAddingAll) return;
    setError(null);
    setAddingAll(true);
    let restrictedCount = 0;
    let limitCount = 0;
    let failure: string | null = null;
    for (const user of users) {
      const reason = await add(user);
      if (isInviteRestrictedError(reason, target)) restrictedCount += 1;
      else if (isSpaceLimitReachedForInviteeError(reason)) limitCount += 1;
      else if (reason) {
        failure = getErrorText(reason);
        if (!affectsOnlyThisPerson(reason)) break;
      }
    }
    setAddingAll(false);
    const notAddedCount = restrictedCount + limitCount;
    const notAddedText = notAddedCount > 0 ? getNotAddedText(notAddedCount, limitCount > 0) : null;
    setError([failure, notAddedText].filter(Boolean).join('\n') || null);
  };
  /** Asks first: one wrong tap would add every contact. */
  const addAll = (users: UserSummary[]) => {
    const people = pluralWord(users.length, 'человека', 'человека', 'человек');
    appAlert(`Пригласить ${users.length} ${people}?`, undefined, [
      { text: 'Отмена', style: 'cancel' },
      { text: 'Пригласить', onPress: () => void addUsers(users) },
    ]);
  };
  const sendLink = async () => {
    if (!restrictedUser || isSending) return;
    setSending(true);
    setError(null);
    try {
      setError(await sendInviteLinkMessage(restrictedUser.id, await createInviteText()));
      setRestrictedUser(null);
    } catch {
      setError('Не удалось отправить ссылку — попробуйте ещё раз');
    }
    setSending(false);
  };
  return {
    addedIds,
    addingIds,
    isAddingAll,
    restrictedUser,
    isSending,
    error,
    addOne,
    addAll,
    sendLink,
    closeInviteDialog() {
      if (!isSending) setRestrictedUser(null);
    },
  };
}
