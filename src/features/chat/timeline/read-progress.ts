import type { MessageRow } from '@/model/types/timeline';
import { readFurther, type SeenAhead } from '@/store/thread-read-store';

/** How much of a chat's history is loaded. */
interface Reach {
  toStart: boolean;
  toEnd: boolean;
}

/** What topics say of a message. */
interface Place {
  /** It stands in the topic on show. */
  isHere(row: MessageRow): boolean;
  /** It was seen in its own topic, whatever waits before it in others. */
  isSeen(row: MessageRow): boolean;
}

const NO_TOPICS: Place = { isHere: () => true, isSeen: () => false };

interface Waiting {
  position: bigint;
  isHere: boolean;
}

/**
 * How far the reader has read and how many messages wait for him. Sequences are compared as integers. A chat has one mark
 * for all its topics: it ends before the first message that waits in any of them.
 */
export class ReadProgress {
  /** Messages of others that he has not seen yet, as far as they are loaded, newest first. */
  private unread: Waiting[] = [];
  /** Those above the mark that he has seen. */
  private ahead: bigint[] = [];
  /** How far he has read the one topic on show. */
  private readHere = -1n;
  /** The lowest message that is loaded. */
  private oldest: bigint | null = null;
  private reachesEnd = false;
  /** Nothing can be missing between what he has read and the first of them. */
  private reachesRead = false;
  /** He has come to where he had stopped reading: from there on he may read as fast as he likes. */
  private isReading = false;

  constructor(
    /** The chat's mark. */
    public readTo: bigint,
    /** All messages of others that he has not seen yet. */
    public count: number,
    /** Hears also how many of them stand in the topic on show. */
    private readonly showCount: (count: number, here: number) => void = () => {},
    private readonly isOneTopic = false,
  ) {}

  /** The oldest message on show that he has not seen. */
  get first(): string | null {
    const first = this.reachesRead ? this.unread.findLast(({ isHere }) => isHere) : undefined;
    return first ? String(first.position) : null;
  }

  /** What he has seen above the chat's mark, and what waits there. */
  get seenAhead(): Pick<SeenAhead, 'count' | 'seen' | 'unseen'> {
    const count = this.ahead.length;
    if (!this.reachesRead) return { count, seen: [], unseen: [] };
    return { count, seen: this.ahead, unseen: this.unread.map(({ position }) => position) };
  }

  /** Some of them may wait above what is loaded. */
  get lacksUnread(): boolean {
    return this.count > 0 && !this.reachesRead;
  }

  /**
   * The rows as they are now, newest first. Only a window from where he has read to the chat's end tells the whole number.
   * True when something has come below.
   */
  load(rows: MessageRow[], reach: Reach, { isHere, isSeen } = NO_TOPICS): boolean {
    const newestBefore = this.unread[0]?.position ?? this.readTo;
    const wasAtEnd = this.reachesEnd;
    this.unread = [];
    this.ahead = [];
    this.oldest = null;
    this.reachesEnd = reach.toEnd;
    this.reachesRead = reach.toStart;
    for (const row of rows) {
      if (!row.sequence) continue;
      const position = BigInt(row.sequence);
      this.oldest = position;
      this.reachesRead ||= position <= this.readTo + 1n;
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
    const isWhole = this.reachesEnd && this.reachesRead;
    this.count = isWhole ? this.unread.length : Math.max(known, this.unread.length);
    const here = this.unread.filter(({ isHere }) => isHere).length;
    this.showCount(this.count, this.isOneTopic ? here : this.count);
  }

  /** The view has moved without him: what he sees counts only when it joins what he has read. */
  loseTouch() {
    this.isReading = false;
  }

  /** He sees the messages from one to another. False when nothing there was new to him, or he has skipped some. */
  see(from: string, to: string): boolean {
    const { first } = this;
    this.isReading ||= this.reachesRead && (first === null || BigInt(from) <= BigInt(first));
    return this.isReading && this.seeAll(to);
  }

  /** Nothing on show waits for him up to here. In other topics something may. */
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

  /** Nothing in the whole chat waits for him up to here, and of what is not loaded no more than `atMost`. */
  finish(sequence: string, atMost = this.count): boolean {
    const upTo = BigInt(sequence);
    if (upTo <= this.readTo) return false;
    this.readTo = upTo;
    const left = this.unread.filter(({ position }) => position > upTo);
    const seen = this.unread.length - left.length;
    this.unread = left;
    this.reachesRead ||= this.oldest !== null && this.oldest <= upTo + 1n;
    const hasRisen = this.riseOverSeen();
    this.countAnew(Math.min(this.count - seen, atMost));
    return seen > 0 || hasRisen;
  }

  /** What was seen ahead of the mark joins it as soon as nothing waits in between. */
  private riseOverSeen(): boolean {
    const joined = readFurther(this.readTo, { ahead: { ...this.seenAhead, of: this.count } });
    this.readTo = joined ?? this.readTo;
    this.ahead = this.ahead.filter((position) => position > this.readTo);
    return joined !== null;
  }
}
