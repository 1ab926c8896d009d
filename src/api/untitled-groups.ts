import { perAccount } from '@/core/account-store';
import { createSignInGuard, ownUserId } from '@/core/current-account';
import type { ConversationDetail } from '@/model/types/chats';
import { isRetriableRequestFailure } from '@/session/api-client';
import { onBackOnline } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { createKeyedQueue } from '@/tools/keyed-queue';

/**
 * Groups that the server has created but that never got a title, because a response or the connection was
 * lost. They are removed, so that invited users are not left with them and a channel's username is free for
 * the next attempt.
 */

const log = createDevLogger('untitled-groups');

/** A request whose response was lost. */
export interface LostGroupRequest {
  isChannel: boolean;
  /** The chats that existed before the request. */
  knownIds: ReadonlySet<string>;
  sentAt: number;
}

interface Requests {
  list(): Promise<ConversationDetail[]>;
  get(id: string): Promise<ConversationDetail>;
  remove(id: string): Promise<void>;
}

/** The server may still be processing a request that failed here long ago. */
const STILL_POSSIBLE_MS = 60_000;

const accountGroups = perAccount(() => ({
  /** Group ids, with the original request if known. */
  ids: new Map<string, string | null>(),
  unanswered: [] as LostGroupRequest[],
  /** Groups that did get their title after all, by the original request. */
  arrived: new Map<string, ConversationDetail>(),
}));

const isNameless = ({ type, createdBy, title, titleCiphertext, metadataVersion }: ConversationDetail) =>
  type === 'group' && createdBy === ownUserId() && !title && !titleCiphertext && !metadataVersion;

export function createUntitledGroupCleaner({ list, get, remove }: Requests) {
  const inTurn = createKeyedQueue();

  async function removeAll(): Promise<void> {
    const guard = createSignInGuard();
    const left = accountGroups();
    if (left.unanswered.length > 0) {
      const nameless = (await list()).filter(isNameless);
      guard();
      left.unanswered = left.unanswered.filter(({ isChannel, knownIds, sentAt }) => {
        const made = nameless.filter(
          (group) => !knownIds.has(group.id) && Boolean(group.isChannel) === isChannel,
        );
        for (const { id } of made) left.ids.set(id, null);
        return made.length === 0 && !isOver(sentAt, STILL_POSSIBLE_MS);
      });
    }
    for (const [id, wanted] of left.ids) {
      // The title may have been saved and only that response lost. Others may have written in the group by
      // now.
      const removeNameless = async () => {
        const group = await get(id);
        if (isNameless(group)) await remove(id);
        else if (wanted) left.arrived.set(wanted, group);
      };
      await removeNameless().catch((error) => {
        if (isRetriableRequestFailure(error)) throw error;
        log('group without a name already deleted', { id, error });
      });
      guard();
      left.ids.delete(id);
    }
  }
  const removeSoon = () =>
    void inTurn('groups', removeAll).catch((error) =>
      log('deleting groups without a name failed, will retry on reconnect', { error }),
    );
  onBackOnline(removeSoon);

  return {
    /**
     * Creates a group after earlier failed ones have been removed, and never while they are being searched
     * for. Returns the existing group if the same request succeeded after all.
     */
    afterRemoval: (wanted: string, make: () => Promise<ConversationDetail>): Promise<ConversationDetail> =>
      inTurn('groups', async () => {
        await removeAll();
        const { arrived } = accountGroups();
        const group = arrived.get(wanted);
        arrived.clear();
        return group ?? make();
      }),
    addNameless(id: string, wanted: string) {
      accountGroups().ids.set(id, wanted);
      removeSoon();
    },
    addUnanswered(group: LostGroupRequest) {
      accountGroups().unanswered.push(group);
      removeSoon();
    },
  };
}
