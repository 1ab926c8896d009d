import type { MessageRow } from '@/model/types/timeline';

/** How much of a chat's history is loaded. */
interface Reach {
  toStart: boolean;
  toEnd: boolean;
}

/** How far the reader has read and how many messages wait for him. Sequences are compared as integers. */
export class ReadProgress {
  /** Messages of others that he has not seen yet, as far as they are loaded, newest first. */
  private unread: bigint[] = [];
  /** The lowest message that is loaded. */
  private oldest: bigint | null = null;
  private reachesEnd = false;
  /** Nothing can be missing between what he has read and the first of them. */
  private reachesRead = false;
  /** He has come to where he had stopped reading: from there on he may read as fast as he likes. */
  private isReading = false;

  constructor(
    private readTo: bigint,
    /** All messages of others that he has not seen yet. */
    public count: number,
    private readonly showCount: (count: number) => void = () => {},
  ) {}

  /** The oldest message that he has not seen. */
  get first(): string | null {
    const first = this.reachesRead ? this.unread.at(-1) : undefined;
    return first === undefined ? null : String(first);
  }

  /**
   * The rows as they are now, newest first. Only a window from where he has read to the chat's end tells the whole number.
   * True when something has come below.
   */
  load(rows: MessageRow[], reach: Reach): boolean {
    const newestBefore = this.unread[0] ?? this.readTo;
    const wasAtEnd = this.reachesEnd;
    this.unread = [];
    this.oldest = null;
    this.reachesEnd = reach.toEnd;
    this.reachesRead = reach.toStart;
    for (const row of rows) {
      if (!row.sequence) continue;
      const position = BigInt(row.sequence);
      this.oldest = position;
      this.reachesRead ||= position <= this.readTo + 1n;
      if (position <= this.readTo) break;
      if (!row.isOwn && !row.isDeleted) this.unread.push(position);
    }
    const arrived = this.unread.filter((position) => position > newestBefore).length;
    this.countAnew(this.count + (wasAtEnd ? arrived : 0));
    return arrived > 0;
  }

  private countAnew(known: number) {
    const isWhole = this.reachesEnd && this.reachesRead;
    this.count = isWhole ? this.unread.length : Math.max(known, this.unread.length);
    this.showCount(this.count);
  }

  /** The view has moved without him: what he sees counts only when it joins what he has read. */
  loseTouch() {
    this.isReading = false;
  }

  /** He sees the messages from one to another. False when nothing there was new to him, or he has skipped some. */
  see(from: string, to: string): boolean {
    const { first } = this;
    this.isReading ||= this.reachesRead && (first === null || BigInt(from) <= BigInt(first));
    return this.isReading && this.finish(to);
  }

  /** Nothing up to here waits for him any more, and of what is not loaded no more than `atMost`. */
  finish(sequence: string, atMost = this.count): boolean {
    const upTo = BigInt(sequence);
    if (upTo <= this.readTo) return false;
    this.readTo = upTo;
    const left = this.unread.filter((position) => position > upTo);
    const seen = this.unread.length - left.length;
    this.unread = left;
    this.reachesRead ||= this.oldest !== null && this.oldest <= upTo + 1n;
    this.countAnew(Math.min(this.count - seen, atMost));
    return seen > 0;
  }
}
