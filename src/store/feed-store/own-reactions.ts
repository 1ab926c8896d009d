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

/** Replaces only the user's marks: the reactions of other users may be newer. */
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
  nextMarks: Marks;
  /** What the server has, or receives as soon as it can be reached. */
  confirmed: Marks;
  /** Number of the user's changes that still wait for a response. */
  pendingCount: number;
  sent: Step[];
  /** By key: reactions from the user's other devices that are newer than the last sent step. */
  remoteChanges: Map<string, FeedChange>;
}

interface Step {
  key: string;
  /** Null removes the mark. */
  emoji: string | null;
}

const getOwnChanges = perAccountAndMode(() => new Map<string, OwnChange>());

const toMarksChange = ({ messageId, part }: OwnChange, marks: Marks): FeedChange =>
  changeItem(messageId, (item) => withMarks(item, part, marks));

/** Returns the user's changes in flight, which pages requested now may not include. */
export const pendingOwnReactions = (): FeedChange[] =>
  [...getOwnChanges().values()].map((change) => toMarksChange(change, change.nextMarks));

/**
 * Holds back a report of the user's own reaction while changes made here are in flight, as it may be
 * outdated. Changes from their other devices are applied afterwards. Returns false when nothing is in flight.
 */
export function deferOwnReaction(messageId: string, { key, emoji }: Step, change: FeedChange): boolean {
  const ownChange = getOwnChanges().get(`${messageId} ${partOf(key)}`);
  if (!ownChange) return false;
  const isOwnEcho = ownChange.sent.some((step) => step.key === key && step.emoji === emoji);
  if (isOwnEcho) ownChange.remoteChanges.delete(key);
  else ownChange.remoteChanges.set(key, change);
  return true;
}

/** Lists removals first, then additions. */
function stepsBetween(from: Marks, to: Marks): Step[] {
  const removed = [...from.keys()].filter((key) => !to.has(key));
  const added = [...to].filter(([key, emoji]) => from.get(key) !== emoji);
  return [...removed.map((key) => ({ key, emoji: null })), ...added.map(([key, emoji]) => ({ key, emoji }))];
}

function applyStep(confirmed: Marks, { key, emoji }: Step): Marks {
  const others = [...confirmed].filter(([other]) => other !== key);
  return new Map(emoji ? [...others, [key, emoji]] : others);
}

/** Shows the change immediately. If it is rejected, the entry returns to what the server has confirmed. */
async function changeMarks(item: FeedItem, part: Part, nextMarks: Marks): Promise<void> {
  const { conversationId, messageId } = item;
  const changes = getOwnChanges();
  const id = `${messageId} ${part}`;
  const displayedMarks = marksOf(item, part);
  const ownChange: OwnChange = changes.get(id) ?? {
    messageId,
    part,
    nextMarks,
    confirmed: displayedMarks,
    pendingCount: 0,
    sent: [],
    remoteChanges: new Map(),
  };
  changes.set(id, ownChange);
  ownChange.nextMarks = nextMarks;
  ownChange.pendingCount += 1;
  const steps = stepsBetween(displayedMarks, nextMarks);
  ownChange.sent.push(...steps);
  for (const { key } of steps) ownChange.remoteChanges.delete(key);
  updateFeedLists(toMarksChange(ownChange, nextMarks));
  const results = await Promise.allSettled(
    changeReactions(
      conversationId,
      messageId,
      steps.map(({ key, emoji }) => ({ attachmentId: key || null, emoji })),
    ),
  );
  ownChange.confirmed = steps
    .filter((_, index) => results[index]!.status === 'fulfilled')
    .reduce(applyStep, ownChange.confirmed);
  ownChange.pendingCount -= 1;
  if (ownChange.pendingCount > 0) return;
  changes.delete(id);
  if (changes !== getOwnChanges()) return;
  if (stepsBetween(ownChange.confirmed, ownChange.nextMarks).length > 0)
    updateFeedLists(toMarksChange(ownChange, ownChange.confirmed));
  updateFeedLists(...ownChange.remoteChanges.values());
}

/** Returns the entry as it currently is in the lists. */
const findCurrentItem = (item: FeedItem): FeedItem =>
  Object.values(feedState.getState().lists)
    .flatMap(({ items }) => items)
    .find(({ messageId }) => messageId === item.messageId) ?? item;

export async function toggleReaction(item: FeedItem, emoji: string): Promise<void> {
  if (!ownUserId()) return;
  const currentItem = findCurrentItem(item);
  await changeMarks(
    currentItem,
    'reaction',
    new Map(ownReactionTo(currentItem) === emoji ? [] : [['', emoji]]),
  );
}

export async function setPollVote(item: FeedItem, keys: string[]): Promise<void> {
  if (!ownUserId()) return;
  await changeMarks(findCurrentItem(item), 'votes', new Map(keys.map((key) => [key, POLL_VOTE_EMOJI])));
}
