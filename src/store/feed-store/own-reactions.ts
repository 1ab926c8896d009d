import { perAccountAndMode } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import { isVoteKey, POLL_VOTE_EMOJI } from '@/model/poll-results';
import type { FeedItem } from '@/model/types/feed';
import type { MessageReaction } from '@/model/types/messages';
import { changeReactions } from '@/store/message-store/changing/reactions';
import { changeItem, type FeedChange } from './lists';
import { feedState, updateFeedLists } from './state';

/** The user's reaction to the whole entry, or their votes in its poll: emoji by key, "" for the whole. */
type Marks = ReadonlyMap<string, string>;
type Part = 'reaction' | 'votes';

const keyOf = ({ attachmentId }: Pick<MessageReaction, 'attachmentId'>) => attachmentId ?? '';

function partOf(key: string): Part | null {
  if (key === '') return 'reaction';
  return isVoteKey(key) ? 'votes' : null;
}

const isOwnMark = (reaction: MessageReaction, part: Part) =>
  reaction.userId === ownUserId() && partOf(keyOf(reaction)) === part;

const marksOf = ({ reactions }: Pick<FeedItem, 'reactions'>, part: Part): Marks =>
  new Map(
    reactions
      .filter((reaction) => isOwnMark(reaction, part))
      .map((reaction) => [keyOf(reaction), reaction.emoji]),
  );

/** Returns the user's reaction to the entry as a whole. */
export const ownReactionTo = (item: Pick<FeedItem, 'reactions'>): string | null =>
  marksOf(item, 'reaction').get('') ?? null;

/** Keeps the latest reactions of other users. */
const withMarks = (item: FeedItem, part: Part, marks: Marks): FeedItem => ({
  ...item,
  reactions: [
    ...item.reactions.filter((reaction) => !isOwnMark(reaction, part)),
    ...[...marks].map(([key, emoji]) => ({ userId: ownUserId()!, emoji, attachmentId: key || null })),
  ],
});

interface OwnChange {
  messageId: string;
  part: Part;
  wanted: Marks;
  /** What the server has, or receives as soon as it can be reached. */
  confirmed: Marks;
  /** Number of the user's changes that still wait for a response. */
  underWay: number;
  sent: Step[];
  /** By key: what another of the user's devices has changed after the latest of these. */
  elsewhere: Map<string, FeedChange>;
}

interface Step {
  key: string;
  /** Null removes the mark. */
  emoji: string | null;
}

const worldOwnChanges = perAccountAndMode(() => new Map<string, OwnChange>());

const showMarks = ({ messageId, part }: OwnChange, marks: Marks): FeedChange =>
  changeItem(messageId, (item) => withMarks(item, part, marks));

/** Returns the user's changes in flight, which pages requested now may not include. */
export const pendingOwnReactions = (): FeedChange[] =>
  [...worldOwnChanges().values()].map((change) => showMarks(change, change.wanted));

/**
 * Holds back a report of the user's own reaction while changes made here are in flight, as it may be
 * outdated. Changes from their other devices are applied afterwards. Returns false when nothing is in flight.
 */
export function deferOwnReaction(messageId: string, { key, emoji }: Step, change: FeedChange): boolean {
  const own = worldOwnChanges().get(`${messageId} ${partOf(key)}`);
  if (!own) return false;
  const isFromHere = own.sent.some((step) => step.key === key && step.emoji === emoji);
  if (isFromHere) own.elsewhere.delete(key);
  else own.elsewhere.set(key, change);
  return true;
}

/** Lists removals first, then additions. */
function stepsBetween(from: Marks, to: Marks): Step[] {
  const gone = [...from.keys()].filter((key) => !to.has(key));
  const added = [...to].filter(([key, emoji]) => from.get(key) !== emoji);
  return [...gone.map((key) => ({ key, emoji: null })), ...added.map(([key, emoji]) => ({ key, emoji }))];
}

function after(confirmed: Marks, { key, emoji }: Step): Marks {
  const others = [...confirmed].filter(([other]) => other !== key);
  return new Map(emoji ? [...others, [key, emoji]] : others);
}

/** Shows the change immediately. If it is rejected, the entry returns to what the server has confirmed. */
async function change(item: FeedItem, part: Part, wanted: Marks): Promise<void> {
  const { conversationId, messageId } = item;
  const changes = worldOwnChanges();
  const id = `${messageId} ${part}`;
  const shown = marksOf(item, part);
  const own: OwnChange = changes.get(id) ?? {
    messageId,
    part,
    wanted,
    confirmed: shown,
    underWay: 0,
    sent: [],
    elsewhere: new Map(),
  };
  changes.set(id, own);
  own.wanted = wanted;
  own.underWay += 1;
  const steps = stepsBetween(shown, wanted);
  own.sent.push(...steps);
  for (const { key } of steps) own.elsewhere.delete(key);
  updateFeedLists(showMarks(own, wanted));
  const told = await Promise.allSettled(
    changeReactions(
      conversationId,
      messageId,
      steps.map(({ key, emoji }) => ({ attachmentId: key || null, emoji })),
    ),
  );
  own.confirmed = steps
    .filter((_, index) => told[index]!.status === 'fulfilled')
    .reduce(after, own.confirmed);
  own.underWay -= 1;
  if (own.underWay > 0) return;
  changes.delete(id);
  if (changes !== worldOwnChanges()) return;
  if (stepsBetween(own.confirmed, own.wanted).length > 0) updateFeedLists(showMarks(own, own.confirmed));
  updateFeedLists(...own.elsewhere.values());
}

/** Returns the entry as it is in the lists now. */
const current = (item: FeedItem): FeedItem =>
  Object.values(feedState.getState().lists)
    .flatMap(({ items }) => items)
    .find(({ messageId }) => messageId === item.messageId) ?? item;

export async function toggleReaction(item: FeedItem, emoji: string): Promise<void> {
  if (!ownUserId()) return;
  const now = current(item);
  await change(now, 'reaction', new Map(ownReactionTo(now) === emoji ? [] : [['', emoji]]));
}

export async function setPollVote(item: FeedItem, keys: string[]): Promise<void> {
  if (!ownUserId()) return;
  await change(current(item), 'votes', new Map(keys.map((key) => [key, POLL_VOTE_EMOJI])));
}
