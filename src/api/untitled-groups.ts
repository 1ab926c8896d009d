/**
 * Groups that the server has created but that never got a title, because a response or the connection was
 * lost. They are removed, so that invited users are not left with them and a channel's username is free for
 * the next attempt.
 */
import { perAccount } from '@/core/account-store';
import { serverNow } from '@/core/clock';
import { createSignInGuard, ownUserId } from '@/core/current-account';
import type { ConversationDetail } from '@/model/types/chats';
import { isRetriableRequestFailure } from '@/session/api-client';
import { onBackOnline } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';

const log = createDevLogger('untitled-groups');

/** A request whose response was lost. */
export interface LostGroupRequest {
  isChannel: boolean;
  /** The chats that existed before the request. */
  knownIds: ReadonlySet<string>;
  /** Server time. */
  failedAt: number;
}

interface GroupRequests {
  list(): Promise<ConversationDetail[]>;
  get(id: string): Promise<ConversationDetail>;
  remove(id: string): Promise<void>;
}

/** How long the server may still be processing a request after it has failed here. */
const MAX_PROCESSING_MS = 60_000;

const accountGroups = perAccount(() => ({
  /** Group ids, with the key of the original request if known. */
  untitledIds: new Map<string, string | null>(),
  lostRequests: [] as LostGroupRequest[],
  /** Groups that did get their title after all, by the key of the original request. */
  completed: new Map<string, ConversationDetail>(),
}));

const isUntitled = ({ type, createdBy, title, titleCiphertext, metadataVersion }: ConversationDetail) =>
  type === 'group' && createdBy === ownUserId() && !title && !titleCiphertext && !metadataVersion;

export function createUntitledGroupCleaner({ list, get, remove }: GroupRequests) {
  const queue = createKeyedQueue();

  async function removeUntitledGroups(): Promise<void> {
    const checkSignIn = createSignInGuard();
    const groups = accountGroups();
    if (groups.lostRequests.length > 0) {
      const untitled = (await list()).filter(isUntitled);
      checkSignIn();
      const unresolvedRequests: LostGroupRequest[] = [];
      for (const request of groups.lostRequests) {
        const latestCreation = request.failedAt + MAX_PROCESSING_MS;
        const created = untitled.filter(
          (group) =>
            !request.knownIds.has(group.id) &&
            Boolean(group.isChannel) === request.isChannel &&
            // Another device may be about to set the title of a later group.
            !(Date.parse(group.createdAt ?? '') > latestCreation),
        );
        for (const { id } of created) groups.untitledIds.set(id, null);
        const canStillAppear = serverNow() < latestCreation;
        if (created.length === 0 && canStillAppear) unresolvedRequests.push(request);
      }
      groups.lostRequests = unresolvedRequests;
    }
    for (const [id, requestKey] of groups.untitledIds) {
      // The title may have been saved and only that response lost. Others may have written in the group by
      // now.
      const removeIfUntitled = async () => {
        const group = await get(id);
        if (isUntitled(group)) await remove(id);
        else if (requestKey) groups.completed.set(requestKey, group);
      };
      await removeIfUntitled().catch((error) => {
        if (isRetriableRequestFailure(error)) throw error;
        log('untitled group already removed', { id, error });
      });
      checkSignIn();
      groups.untitledIds.delete(id);
    }
  }
  const removeSoon = () =>
    void queue('groups', removeUntitledGroups).catch((error) =>
      log('removing untitled groups failed, will retry on reconnect', { error }),
    );
  onBackOnline(removeSoon);

  return {
    /**
     * Removes untitled groups, then creates a new one. Both are one queue entry, because a search for
     * untitled groups would also find one that is just being created. Returns the existing group if an
     * earlier attempt with the same `requestKey` succeeded after all.
     */
    createAfterCleanup: (
      requestKey: string,
      create: () => Promise<ConversationDetail>,
    ): Promise<ConversationDetail> =>
      queue('groups', async () => {
        await removeUntitledGroups();
        const { completed } = accountGroups();
        const group = completed.get(requestKey);
        completed.clear();
        return group ?? create();
      }),
    addUntitled(id: string, requestKey: string) {
      accountGroups().untitledIds.set(id, requestKey);
      removeSoon();
    },
    addLostRequest(request: LostGroupRequest) {
      accountGroups().lostRequests.push(request);
      removeSoon();
    },
  };
}
