import type { Poll } from './contents/poll';
import type { MessageReaction } from './types/messages';

// Votes are reactions to the poll's message. Their `attachmentId` contains a key instead: "poll:0" votes for
// the first option, "poll:closed" closes the poll.

export const POLL_VOTE_EMOJI = '✅';
export const POLL_CLOSED_EMOJI = '🛑';
export const POLL_CLOSED_KEY = 'poll:closed';
const KEY_PREFIX = 'poll:';

export const pollVoteKey = (option: number) => `${KEY_PREFIX}${option}`;
export const isPollKey = (key: string | null | undefined) => Boolean(key?.startsWith(KEY_PREFIX));
export const isVoteKey = (key: string | null | undefined) => isPollKey(key) && key !== POLL_CLOSED_KEY;

export interface PollResults {
  /** Voters of each option, in the order of their votes. */
  votes: string[][];
  totalVoters: number;
  totalVotes: number;
  closed: boolean;
  /** The options chosen by the viewer, in ascending order. */
  mine: number[];
}

export function computePollResults(
  { options }: Poll,
  reactions: MessageReaction[],
  viewerId: string | null,
): PollResults {
  const votes: string[][] = options.map(() => []);
  const optionsByKey = new Map(options.map((_, option) => [pollVoteKey(option), option]));
  for (const { userId, attachmentId } of reactions) {
    const option = optionsByKey.get(attachmentId ?? '');
    if (option !== undefined) votes[option]!.push(userId);
  }
  return {
    votes,
    totalVoters: new Set(votes.flat()).size,
    totalVotes: votes.flat().length,
    closed: reactions.some(({ attachmentId }) => attachmentId === POLL_CLOSED_KEY),
    mine:
      viewerId === null ? [] : votes.flatMap((voters, option) => (voters.includes(viewerId) ? [option] : [])),
  };
}

/**
 * Returns whole percentages that add up to 100 (largest remainder method), or zeros if there are no votes.
 */
export function pollPercents(counts: number[]): number[] {
  const total = counts.reduce((sum, count) => sum + count, 0);
  if (total <= 0) return counts.map(() => 0);
  const shares = counts.map((count) => (count / total) * 100);
  const percents = shares.map(Math.floor);
  const missingPercent = 100 - percents.reduce((sum, percent) => sum + percent, 0);
  const remainderOf = (option: number) => shares[option]! - percents[option]!;
  const byRemainder = [...shares.keys()].sort((a, b) => remainderOf(b) - remainderOf(a));
  for (const option of byRemainder.slice(0, missingPercent)) percents[option]! += 1;
  return percents;
}
