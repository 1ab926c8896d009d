import type { MessageRow } from '@/model/types/timeline';

/** How much of a chat's history is loaded. */
interface LoadedRange {
  reachesStart: boolean;
  reachesEnd: boolean;
  /** The displayed topic has no older messages. */
  reachesTopicStart?: boolean;
  /** The search for older unread messages has ended: the oldest one found counts as the first. */
  isSearched?: boolean;
}

interface LoadOptions {
  /** Returns whether a message is in the displayed topic. */
  isInTopic?(row: MessageRow): boolean;
  /** Returns whether a message counts as seen because the user went to the end of its topic. */
  isSkipped?(row: MessageRow): boolean;
  /** The only chat in which the server's notices count as unread. */
  isNoticesChat?: boolean;
  /** The chat list counts new messages. */
  isListed?: boolean;
}

interface ReadProgressOptions {
  /** Messages after the mark that the user has seen. */
  seen?: Set<bigint>;
  /** Only one topic of the chat is displayed. */
  isOneTopic?: boolean;
  /** Called with the total, and with how many of the displayed messages the user has not seen. */
  onCount?(total: number, unseen: number): void;
}

interface UnreadMessage {
  position: bigint;
  /** The message is in the displayed topic. */
  isDisplayed: boolean;
}

/**
 * How far the user has read, and how many messages are unread. Sequences are compared as integers. A chat has
 * one read mark for all its topics, which stays before the first message that the user has not seen.
 */
export class ReadProgress {
  /** Loaded messages from others after the read mark, newest first. */
  private unread: UnreadMessage[] = [];
  private newest: bigint;
  private oldest: bigint | null = null;
  private loadedRange: LoadedRange = { reachesStart: false, reachesEnd: false };
  readonly seen: Set<bigint>;
  private readonly isOneTopic: boolean;
  private readonly onCount: ReadProgressOptions['onCount'];

  constructor(
    /** The chat's read mark. */
    public readTo: bigint,
    /** How many messages the chat list counts after the mark. It may lag behind what is loaded. */
    private listedCount: number,
    { seen = new Set(), isOneTopic = false, onCount }: ReadProgressOptions = {},
  ) {
    this.newest = readTo;
    this.seen = seen;
    this.isOneTopic = isOneTopic;
    this.onCount = onCount;
  }

  /** Messages from others after the mark, including those already seen. */
  get unreadCount(): number {
    return Math.max(this.listedCount, this.unread.length);
  }

  private get unseen(): UnreadMessage[] {
    return this.unread.filter(({ position }) => !this.seen.has(position));
  }

  /** All messages that the user has not seen. */
  get unseenCount(): number {
    return this.unreadCount - this.unread.length + this.unseen.length;
  }

  /** The oldest displayed message that the user has not seen. */
  get firstUnseen(): bigint | undefined {
    return this.knowsFirst ? this.unseen.findLast(({ isDisplayed }) => isDisplayed)?.position : undefined;
  }

  /** The loaded history reaches back to the last read message: no older unread message is missing. */
  private get reachesReadMark(): boolean {
    return this.loadedRange.reachesStart || (this.oldest !== null && this.oldest <= this.readTo + 1n);
  }

  private get knowsFirst(): boolean {
    return Boolean(this.reachesReadMark || this.loadedRange.reachesTopicStart || this.loadedRange.isSearched);
  }

  /** Unseen messages may be missing before the loaded history. */
  get lacksUnread(): boolean {
    return this.unseenCount > 0 && !this.knowsFirst;
  }

  /** The first unseen message in the displayed topic may come after the loaded history. */
  get mayHaveUnseenBelow(): boolean {
    return (
      this.unseenCount > 0 &&
      this.knowsFirst &&
      !this.loadedRange.reachesEnd &&
      this.firstUnseen === undefined
    );
  }

  /** All unread messages seem to be loaded, but only the history back to the mark proves it. */
  get needsConfirmation(): boolean {
    return !this.reachesReadMark && this.unread.length > 0 && this.unread.length >= this.unreadCount;
  }

  /**
   * Updates the progress from the loaded rows, newest first. `unreadCount` is exact only if they reach from
   * the read mark to the end of the chat. Returns the first displayed message that has arrived there since
   * the last call.
   */
  load(
    rows: MessageRow[],
    loadedRange: LoadedRange,
    { isInTopic, isSkipped, isNoticesChat, isListed }: LoadOptions = {},
  ): bigint | undefined {
    const { newest: previousNewest, loadedRange: previousRange } = this;
    this.unread = [];
    this.oldest = null;
    this.loadedRange = loadedRange;
    for (const row of rows) {
      if (!row.sequence) continue;
      const position = BigInt(row.sequence);
      this.oldest = position;
      if (position <= this.readTo) break;
      if (position > this.newest) this.newest = position;
      if (row.isOwn || row.isDeleted || (row.systemNoticeType && !isNoticesChat)) continue;
      if (isSkipped?.(row)) this.seen.add(position);
      this.unread.push({ position, isDisplayed: isInTopic?.(row) ?? true });
    }
    const arrived = previousRange.reachesEnd
      ? this.unseen.filter(({ position }) => position > previousNewest)
      : [];
    // Nothing else counts comments: those that were loaded once still count when the user scrolls elsewhere.
    if (!isListed) this.listedCount = Math.max(this.listedCount + arrived.length, this.unread.length);
    this.advanceMark();
    return arrived.findLast((message) => message.isDisplayed)?.position;
  }

  /** Marks the displayed messages between two positions as seen. */
  markSeen(from: bigint, to: bigint) {
    const seen = this.unseen.filter(
      ({ position, isDisplayed }) => isDisplayed && position >= from && position <= to,
    );
    if (seen.length === 0) return;
    for (const { position } of seen) this.seen.add(position);
    this.advanceMark();
  }

  /** Marks everything displayed up to here as seen, even what the user has skipped. */
  markDisplayedRead(upTo: bigint) {
    if (this.isOneTopic) this.markSeen(0n, upTo);
    else this.markAllRead(upTo);
  }

  /** Marks the whole chat as read up to here. */
  markAllRead(upTo: bigint) {
    if (upTo <= this.readTo) return;
    this.setMark(upTo);
    this.advanceMark();
  }

  /** Applies the count of the chat list, which includes messages that are not loaded. */
  setListedCount(total: number) {
    this.listedCount = total;
    this.updateCount();
  }

  /** Moves the mark past the seen messages, up to the first unseen one. */
  private advanceMark() {
    const oldestUnseen = this.unseen.at(-1);
    // Messages before the loaded history, in other topics too, are skipped only once the user has seen
    // everything that a search has found.
    const canSkipOlder = this.reachesReadMark || (this.loadedRange.isSearched && !oldestUnseen);
    const newestSeen =
      canSkipOlder && this.unread.find(({ position }) => !oldestUnseen || position < oldestUnseen.position);
    if (newestSeen) this.setMark(newestSeen.position);
    this.updateCount();
  }

  private updateCount() {
    const isComplete = this.loadedRange.reachesEnd && this.reachesReadMark;
    if (isComplete) this.listedCount = this.unread.length;
    const displayed = this.unseen.filter(({ isDisplayed }) => isDisplayed);
    this.onCount?.(this.unreadCount, this.isOneTopic ? displayed.length : this.unseenCount);
  }

  private setMark(mark: bigint) {
    const remaining = this.unread.filter(({ position }) => position > mark);
    this.listedCount = Math.max(0, this.listedCount - (this.unread.length - remaining.length));
    this.unread = remaining;
    this.readTo = mark;
  }
}
