import type { MessageRow } from '@/messaging/types';

/** What the reader still has below him, and how far he has read. Sequences are compared as integers. */
export class ReadProgress {
  /** Shown on the button that leads down. */
  count = 0;
  private readonly unseen = new Map<string, bigint>();
  private readonly known = new Set<string>();
  private from: bigint | null = null;

  /** The chat was opened on its first unread message. */
  start(firstUnread: string, unreadCount: number) {
    this.clear();
    this.from = BigInt(firstUnread);
    this.count = unreadCount;
  }

  /** Rows of the unread part that came into the window; they are in the count already. */
  load(rows: MessageRow[]) {
    for (const row of rows) this.add(row, this.from);
  }

  /** Messages that came while the reader was further up. */
  arrive(rows: MessageRow[]) {
    for (const row of rows) if (this.add(row, null)) this.count += 1;
  }

  /** The reader has seen everything up to here. False when that changes nothing. */
  see(sequence: string): boolean {
    const upTo = BigInt(sequence);
    let seen = 0;
    for (const [key, position] of this.unseen) {
      if (position > upTo) continue;
      this.unseen.delete(key);
      seen += 1;
    }
    this.count = Math.max(0, this.count - seen);
    return seen > 0;
  }

  clear() {
    this.unseen.clear();
    this.known.clear();
    this.from = null;
    this.count = 0;
  }

  private add(row: MessageRow, from: bigint | null): boolean {
    if (row.isOwn || row.isDeleted || !row.sequence || this.known.has(row.key)) return false;
    const sequence = BigInt(row.sequence);
    if (from !== null && sequence < from) return false;
    this.known.add(row.key);
    this.unseen.set(row.key, sequence);
    return true;
  }
}
