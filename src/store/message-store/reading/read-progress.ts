import type { MessageRow } from '@/model/types/timeline';

/** How much of a chat's history is loaded. */
interface Reach {
  toStart: boolean;
  toEnd: boolean;
  /** The topic on show has nothing above it. */
  toTopicStart?: boolean;
  /** Nobody looks above it for unread messages any more: the oldest one that was found counts as the first. */
  isSearched?: boolean;
}

interface Chat {
  /** Whether a message stands in the topic on show. */
  isHere?(row: MessageRow): boolean;
  /** Whether he has done with it, seen or not: he went to the end of its topic. */
  isDone?(row: MessageRow): boolean;
  /** Only there the server's own notices count as unread. */
  isNoticesChat?: boolean;
  /** The list of chats counts what comes. */
  isListed?: boolean;
}

interface Waiting {
  position: bigint;
  /** It stands in the topic on show. */
  isHere: boolean;
}

/**
 * How far the reader has read and how many messages are unread. Sequences are compared as integers. A chat has one read
 * mark for all its topics, which stands before the first message that he has not seen.
 */
export class ReadProgress {
  /** Messages of others above the mark, as far as they are loaded, newest first. */
  private above: Waiting[] = [];
  private newest: bigint;
  private oldest: bigint | null = null;
  private reach: Reach = { toStart: false, toEnd: false };

  constructor(
    /** The chat's mark. */
    public readTo: bigint,
    /** So many messages the list of chats counts above it, which may lag behind what is loaded. */
    private told: number,
    /** What he has seen above it. */
    readonly seen = new Set<bigint>(),
    private readonly isOneTopic = false,
    /** Hears the total, and how many messages of what is on show he has not seen. */
    private readonly showCount: (total: number, unseen: number) => void = () => {},
  ) {
    this.newest = readTo;
  }

  /** So many messages of others the mark leaves unread, seen ones among them. */
  get total(): number {
    return Math.max(this.told, this.above.length);
  }

  private get unseen(): Waiting[] {
    return this.above.filter(({ position }) => !this.seen.has(position));
  }

  /** All messages that he has not seen. */
  get count(): number {
    return this.total - this.above.length + this.unseen.length;
  }

  /** The oldest message on show that he has not seen. */
  get first(): bigint | undefined {
    return this.knowsFirst ? this.unseen.findLast(({ isHere }) => isHere)?.position : undefined;
  }

  /** The loaded history reaches up to what he has read: no older message is missing. */
  private get reachesRead(): boolean {
    return this.reach.toStart || (this.oldest !== null && this.oldest <= this.readTo + 1n);
  }

  private get knowsFirst(): boolean {
    return Boolean(this.reachesRead || this.reach.toTopicStart || this.reach.isSearched);
  }

  /** Some that he has not seen may lie above the loaded history. */
  get lacksUnread(): boolean {
    return this.count > 0 && !this.knowsFirst;
  }

  /** What he has not seen of what is on show may begin below the loaded history. */
  get mayBeginBelow(): boolean {
    return this.count > 0 && this.knowsFirst && !this.reach.toEnd && this.first === undefined;
  }

  /** All that is unread seems to be loaded, and only the history up to the mark proves it. */
  get lacksProof(): boolean {
    return !this.reachesRead && this.above.length > 0 && this.above.length >= this.total;
  }

  /**
   * Takes over the loaded rows, newest first. The total is exact only if they reach from the read mark to the end of the
   * chat. Answers the first on show of the messages that have come there since.
   */
  load(
    rows: MessageRow[],
    reach: Reach,
    { isHere, isDone, isNoticesChat, isListed }: Chat = {},
  ): bigint | undefined {
    const { newest, reach: before } = this;
    this.above = [];
    this.oldest = null;
    this.reach = reach;
    for (const row of rows) {
      if (!row.sequence) continue;
      const position = BigInt(row.sequence);
      this.oldest = position;
      if (position <= this.readTo) break;
      if (position > this.newest) this.newest = position;
      if (row.isOwn || row.isDeleted || (row.systemNoticeType && !isNoticesChat)) continue;
      if (isDone?.(row)) this.seen.add(position);
      this.above.push({ position, isHere: isHere?.(row) ?? true });
    }
    const arrived = before.toEnd ? this.unseen.filter(({ position }) => position > newest) : [];
    // Nobody else counts comments: those that were loaded once still count when he goes elsewhere.
    if (!isListed) this.told = Math.max(this.told + arrived.length, this.above.length);
    this.rise();
    return arrived.findLast((waiting) => waiting.isHere)?.position;
  }

  /** He has seen what is on show from one message to another. */
  see(from: bigint, to: bigint) {
    const seen = this.unseen.filter(({ position, isHere }) => isHere && position >= from && position <= to);
    if (seen.length === 0) return;
    for (const { position } of seen) this.seen.add(position);
    this.rise();
  }

  /** He has done with what is on show up to here, whether he has seen it or not. */
  pass(upTo: bigint) {
    if (this.isOneTopic) this.see(0n, upTo);
    else this.finish(upTo);
  }

  /** The whole chat was read up to here. */
  finish(upTo: bigint) {
    if (upTo <= this.readTo) return;
    this.raise(upTo);
    this.rise();
  }

  /** So many does the list of chats count. It knows also of what is not loaded. */
  correct(total: number) {
    this.told = total;
    this.countAnew();
  }

  /** The mark goes on over what he has seen, up to the first message that he has not. */
  private rise() {
    const first = this.unseen.at(-1);
    // What lies above the loaded history, in other topics too, is skipped only after all that a search has found.
    const isKnown = this.reachesRead || (this.reach.isSearched && !first);
    const last = isKnown && this.above.find(({ position }) => !first || position < first.position);
    if (last) this.raise(last.position);
    this.countAnew();
  }

  private countAnew() {
    const isWhole = this.reach.toEnd && this.reachesRead;
    if (isWhole) this.told = this.above.length;
    const here = this.unseen.filter(({ isHere }) => isHere);
    this.showCount(this.total, this.isOneTopic ? here.length : this.count);
  }

  private raise(mark: bigint) {
    const left = this.above.filter(({ position }) => position > mark);
    this.told = Math.max(0, this.told - (this.above.length - left.length));
    this.above = left;
    this.readTo = mark;
  }
}
