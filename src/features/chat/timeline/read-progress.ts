import type { MessageRow } from '@/model/types/timeline';

/** How far the reader has read and how many messages wait below. Sequences are compared as integers. */
export class ReadProgress {
  /** Messages of others that he has not seen yet. */
  count: number;
  private readTo: bigint;
  /** Those of them that are loaded. */
  private unread: bigint[] = [];
  private reachesEnd = false;

  constructor(readTo: bigint, count: number) {
    this.readTo = readTo;
    this.count = count;
  }

  /** The rows as they are now, newest first. Only a window that reaches the chat's end tells the whole number. */
  load(rows: MessageRow[], reachesEnd: boolean) {
    this.unread = [];
    this.reachesEnd = reachesEnd;
    for (const row of rows) {
      if (!row.sequence) continue;
      const position = BigInt(row.sequence);
      if (position <= this.readTo) break;
      if (!row.isOwn && !row.isDeleted) this.unread.push(position);
    }
    if (reachesEnd) this.count = this.unread.length;
  }

  /** The reader has seen everything up to here. False when nothing there was new to him. */
  see(sequence: string): boolean {
    const upTo = BigInt(sequence);
    if (upTo <= this.readTo) return false;
    this.readTo = upTo;
    const left = this.unread.filter((position) => position > upTo);
    const seen = this.unread.length - left.length;
    this.unread = left;
    this.count = this.reachesEnd ? left.length : Math.max(0, this.count - seen);
    return seen > 0;
  }
}
