/** What determines whether two stored messages follow each other in their chat. */
export interface ChainLink {
  sequence: string;
  /** The sequence of the previous message in the chat; old servers left it out. */
  prevSequence?: string | null;
}

export function parseSequence(text: string | null | undefined): bigint | null {
  return text && /^\d+$/.test(text) ? BigInt(text) : null;
}

/** Sequences are decimal strings of any length: "10" comes after "9". */
export function compareSequences(a: string, b: string): number {
  const difference = BigInt(a) - BigInt(b);
  return difference > 0n ? 1 : difference < 0n ? -1 : 0;
}

export function highestSequence(sequences: (string | null | undefined)[]): string | null {
  let highest: string | null = null;
  for (const sequence of sequences) {
    if (sequence && (!highest || compareSequences(sequence, highest) > 0)) highest = sequence;
  }
  return highest;
}

export function lowestSequence(sequences: (string | null | undefined)[]): string | null {
  let lowest: string | null = null;
  for (const sequence of sequences) {
    if (sequence && (!lowest || compareSequences(sequence, lowest) < 0)) lowest = sequence;
  }
  return lowest;
}

export function areNeighbours(newer: ChainLink, older: ChainLink): boolean {
  return newer.prevSequence
    ? newer.prevSequence === older.sequence
    : BigInt(newer.sequence) === BigInt(older.sequence) + 1n;
}

export const bySequenceAscending = (a: ChainLink, b: ChainLink) => compareSequences(a.sequence, b.sequence);
export const bySequenceDescending = (a: ChainLink, b: ChainLink) => compareSequences(b.sequence, a.sequence);
