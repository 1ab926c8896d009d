import type { MessageRow } from '@/model/types/timeline';
import { readFurther, type SeenAhead } from '@/store/thread-read-store';

/** How much of a chat's history is loaded. */
interface Reach {
  toStart: boolean;
  toEnd: boolean;
  /** The topic on show has nothing above it. */
  toTopicStart?: boolean;
  /** Nobody looks above it for unread messages any more: the oldest one that was found counts as the first. */
  isSearched?: boolean;
}

/** Where a message stands in a chat with topics. */
interface Place {
  /** It stands in the topic on show. */
  isHere(row: MessageRow): boolean;
  /** It was read in its own topic, though other topics have older unread messages. */
  isSeen(row: MessageRow): boolean;
}

const NO_TOPICS: Place = { isHere: () => true, isSeen: () => false };

interface Waiting {
  position: bigint;
  isHere: boolean;
}

/**
 * How far the reader has read and how many messages are unread. Sequences are compared as integers. A chat has one read
 * mark for all its topics: it ends before the first unread message of any of them.
 */
export class ReadProgress {
  /** Messages of others that he has not seen yet, as far as they are loaded, newest first. */
  private unread: Waiting[] = [];
  /** Messages beyond the mark that he has read already, in their topics. */
  private ahead: bigint[] = [];
  /** How far he has read the one topic on show. */
  private readHere = -1n;
  /** The lowest message that is loaded. */
  private oldest: bigint | null = null;
  private reach: Reach = { toStart: false, toEnd: false };
  /** The first unread message has been in view: from now on everything he scrolls past counts as read. */
  private isReading = false;

  constructor(
    /** The chat's mark. */
    public readTo: bigint,
    /** All messages of others that he has not seen yet. */
    public count: number,
    /** Hears how many the chat's mark leaves unread, and how many of the topic on show he has not seen. */
    private readonly showCount: (count: number, here: number) => void = () => {},
    private readonly isOneTopic = false,
  ) {}

  /** The oldest message on show that he has not seen. */
  get first(): string | null {
    const first = this.knowsFirst ? this.unread.findLast(({ isHere }) => isHere) : undefined;
    return first ? String(first.position) : null;
  }

  /** What he has read beyond the chat's mark, and what is unread there. */
  get seenAhead(): Pick<SeenAhead, 'count' | 'seen' | 'unseen'> {
    const count = this.ahead.length;
    if (!this.knowsFirst) return { count, seen: [], unseen: [] };
    const unseen = this.unread.map(({ position }) => position);
    // What lies above the loaded history, in other topics too, is skipped only after all that a search has found.
    const isSkipped = this.reach.isSearched && unseen.length === 0;
    if (!this.reachesRead && this.oldest !== null && !isSkipped) unseen.push(this.oldest - 1n);
    return { count, seen: this.ahead, unseen };
  }

  /** The loaded history reaches up to what he has read: `unread` lacks no older message. */
  private get reachesRead(): boolean {
    return this.reach.toStart || (this.oldest !== null && this.oldest <= this.readTo + 1n);
  }

  private get knowsFirst(): boolean {
    return Boolean(this.reachesRead || this.reach.toTopicStart || this.reach.isSearched);
  }

  /** Some unread messages may lie above the loaded history. */
  get lacksUnread(): boolean {
    return this.count > 0 && !this.knowsFirst;
  }

  /**
   * Takes over the loaded rows, newest first. The count is exact only if they reach from the read mark to the end of the
   * chat. True when new messages have come there.
   */
  load(rows: MessageRow[], reach: Reach, { isHere, isSeen } = NO_TOPICS): boolean {
    const newestBefore = this.unread[0]?.position ?? this.readTo;
    const wasAtEnd = this.reach.toEnd;
    this.unread = [];
    this.ahead = [];
    this.oldest = null;
    this.reach = reach;
    for (const row of rows) {
      if (!row.sequence) continue;
      const position = BigInt(row.sequence);
      this.oldest = position;
      if (position <= this.readTo) break;
      if (row.isOwn || row.isDeleted) continue;
      const waiting = { position, isHere: isHere(row) };
      if (isSeen(row) || (waiting.isHere && position <= this.readHere)) this.ahead.push(position);
      else this.unread.push(waiting);
    }
    const arrived = this.unread.filter(({ position }) => position > newestBefore).length;
    this.countAnew(this.count + (wasAtEnd ? arrived : 0));
    return arrived > 0;
  }

  private countAnew(known: number) {
    const isWhole = this.reach.toEnd && this.reachesRead;
    this.count = isWhole ? this.unread.length : Math.max(known, this.unread.length);
    const here = this.unread.filter(({ isHere }) => isHere).length;
    this.showCount(this.count + this.ahead.length, this.isOneTopic ? here : this.count);
  }

  /** The list has scrolled by itself: what is in view counts as read only if no unread message was skipped. */
  loseTouch() {
    this.isReading = false;
  }

  /** He sees the messages from one to another. False when nothing there was new to him, or he has skipped some. */
  see(from: string, to: string): boolean {
    const { first } = this;
    this.isReading ||= this.knowsFirst && (first === null || BigInt(from) <= BigInt(first));
    return this.isReading && this.seeAll(to);
  }

  /** Marks what is on show as read up to here. Other topics keep their unread messages. */
  seeAll(sequence: string): boolean {
    if (!this.isOneTopic) return this.finish(sequence);
    const upTo = BigInt(sequence);
    if (upTo > this.readHere) this.readHere = upTo;
    const isSeen = ({ position, isHere }: Waiting) => isHere && position <= upTo;
    const seen = this.unread.filter(isSeen).map(({ position }) => position);
    this.unread = this.unread.filter((waiting) => !isSeen(waiting));
    this.ahead.push(...seen);
    const hasRisen = this.riseOverSeen();
    this.countAnew(this.count - seen.length);
    return seen.length > 0 || hasRisen;
  }

  /** Marks the whole chat as read up to here. No more than `atMost` messages stay unread. */
  finish(sequence: string, atMost = this.count): boolean {
    const upTo = BigInt(sequence);
    if (upTo <= this.readTo) return false;
    this.readTo = upTo;
    const left = this.unread.filter(({ position }) => position > upTo);
    const seen = this.unread.length - left.length;
    this.unread = left;
    const hasRisen = this.riseOverSeen();
    this.countAnew(Math.min(this.count - seen, atMost));
    return seen > 0 || hasRisen;
  }

  /** Raises the mark over what was read beyond it, as far as no unread message lies in between. */
  private riseOverSeen(): boolean {
    const joined = readFurther(this.readTo, { ahead: { ...this.seenAhead, of: this.count } });
    this.readTo = joined ?? this.readTo;
    this.ahead = this.ahead.filter((position) => position > this.readTo);
    return joined !== null;
  }
}
