import { useState } from 'react';
import { pluralWord } from '@/model/plural';
import type { UserSummary } from '@/model/types/people';
import { ApiError } from '@/session/api-client';
import { appAlert } from '@/store/alert-store';
import { isInviteRestrictedError, sendInviteLinkMessage } from './invite-restrictions';
import { isSpaceLimitReachedForInviteeError, SPACE_LIMIT_FOR_INVITEE_MESSAGE } from './space-limits';

interface AddingOptions {
  into: 'group' | 'space';
  add(userId: string): Promise<void>;
  explain(reason: unknown): string;
  /** Of many people, those who let nobody add them or can be in no more spaces are counted, and the others go on. */
  countText(keptOut: number, isAnyFull: boolean): string;
  /** What somebody is sent who lets nobody add him: a text with the link. */
  writeInvitation(): Promise<string>;
  onAdded?(): void;
}

/** It holds for this person alone: he is in by now, or has no device that could have the keys. */
const concernsOne = (reason: unknown) =>
  reason instanceof ApiError && (reason.status === 409 || reason.body?.message === 'E2E_MEMBER_NOT_READY');

/** Adds people to something, one by one or all at once. */
export function useAdding(options: AddingOptions) {
  const { into, explain, countText, writeInvitation, onAdded } = options;
  const [addedIds, setAddedIds] = useState<ReadonlySet<string>>(new Set());
  const [addingIds, setAddingIds] = useState<ReadonlySet<string>>(new Set());
  const [isAddingAll, setAddingAll] = useState(false);
  const [refused, setRefused] = useState<UserSummary | null>(null);
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string | null>(null);

  /** What kept somebody out, if anything did. */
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
    if (isInviteRestrictedError(reason, into)) setRefused(user);
    else if (isSpaceLimitReachedForInviteeError(reason)) setError(SPACE_LIMIT_FOR_INVITEE_MESSAGE);
    else if (reason) setError(explain(reason));
    else onAdded?.();
  };
  const addThem = async (users: UserSummary[]) => {
    if (isAddingAll) return;
    setError(null);
    setAddingAll(true);
    let refusals = 0;
    let full = 0;
    let failure: string | null = null;
    for (const user of users) {
      const reason = await add(user);
      if (isInviteRestrictedError(reason, into)) refusals += 1;
      else if (isSpaceLimitReachedForInviteeError(reason)) full += 1;
      else if (reason) {
        failure = explain(reason);
        if (!concernsOne(reason)) break;
      }
    }
    setAddingAll(false);
    const keptOut = refusals + full;
    const count = keptOut > 0 ? countText(keptOut, full > 0) : null;
    setError([failure, count].filter(Boolean).join('\n') || null);
  };
  /** One slip would add everybody one knows. */
  const addAll = (users: UserSummary[]) => {
    const people = pluralWord(users.length, 'человека', 'человека', 'человек');
    appAlert(`Пригласить ${users.length} ${people}?`, undefined, [
      { text: 'Отмена', style: 'cancel' },
      { text: 'Пригласить', onPress: () => void addThem(users) },
    ]);
  };
  const sendLink = async () => {
    if (!refused || isSending) return;
    setSending(true);
    setError(null);
    try {
      await sendInviteLinkMessage(refused.id, await writeInvitation());
      setRefused(null);
    } catch {
      setError('Не удалось отправить ссылку — попробуйте ещё раз');
    }
    setSending(false);
  };
  return {
    ...{ addedIds, addingIds, isAddingAll, refused, isSending, error },
    ...{ addOne, addAll, sendLink, dropRefused: () => isSending || setRefused(null) },
  };
}
