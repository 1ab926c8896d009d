/**
 * SQL conditions on the position of a message in its chat. Sequences are decimal strings, so they are
 * compared as integers.
 */
import type { SqlStep } from '@/platform/sql';

export const NOT_HIDDEN = 'AND hiddenLocally = 0';

export const sequenceCondition = (comparison: '<' | '>' | '>=') =>
  `AND CAST(sequence AS INTEGER) ${comparison} CAST(? AS INTEGER)`;

export const selectNewerCount = (conversationId: string, sequence: string): SqlStep => [
  `SELECT COUNT(*) AS count FROM local_messages WHERE conversationId = ? ${NOT_HIDDEN} ${sequenceCondition('>')}`,
  [conversationId, sequence],
];
