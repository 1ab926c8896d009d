import { perAccount } from '@/core/account-store';
import { ownUserId, signInGuard } from '@/core/this-account';
import type { ConversationDetail } from '@/model/types/chats';
import { isRetriableRequestFailure } from '@/session/api-client';
import { onLineBack } from '@/session/server-events';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { createKeyedQueue } from '@/tools/keyed-queue';

/**
 * Groups that the server has made and that never got their name, because an answer or the line was lost. They go: who
 * was invited is not left with them, and the name of a channel is free for the next try.
 */

const log = createDevLogger('nameless-groups');

/** A request whose answer was lost. */
export interface UnansweredGroup {
  isChannel: boolean;
  /** The chats that were there before it. */
  knownIds: ReadonlySet<string>;
  sentAt: number;
}

interface Requests {
  list(): Promise<ConversationDetail[]>;
  get(id: string): Promise<ConversationDetail>;
  remove(id: string): Promise<void>;
}

/** The server may still be at work on a request that has long failed here. */
const STILL_POSSIBLE_MS = 60_000;

const accountGroups = perAccount(() => ({
  /** With what was asked for, where that is known. */
  ids: new Map<string, string | null>(),
  unanswered: [] as UnansweredGroup[],
  /** By what was asked for, those that have got their name after all. */
  arrived: new Map<string, ConversationDetail>(),
}));

const isNameless = ({ type, createdBy, title, titleCiphertext, metadataVersion }: ConversationDetail) =>
  type === 'group' && createdBy === ownUserId() && !title && !titleCiphertext && !metadataVersion;

export function createNamelessGroups({ list, get, remove }: Requests) {
  const inTurn = createKeyedQueue();

  async function removeAll(): Promise<void> {
    const guard = signInGuard();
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
      // The name may have arrived, and only that answer was lost: by now others may have written there.
      const removeNameless = async () => {
        const group = await get(id);
        if (isNameless(group)) await remove(id);
        else if (wanted) left.arrived.set(wanted, group);
      };
      await removeNameless().catch((error) => {
        if (isRetriableRequestFailure(error)) throw error;
        log('already gone', { id, error });
      });
      guard();
      left.ids.delete(id);
    }
  }
  const removeSoon = () =>
    void inTurn('groups', removeAll).catch((error) => log('left for the next connection', { error }));
  onLineBack(removeSoon);

  return {
    /**
     * Makes a group when those before it are gone, and never while others are looked for. Who asks once more for one that
     * is there by now gets that one.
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
    addUnanswered(group: UnansweredGroup) {
      accountGroups().unanswered.push(group);
      removeSoon();
    },
  };
}
