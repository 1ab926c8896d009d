import type { SqlStep } from '@/platform/sql';

/** Conditions on where a message stands in its chat: sequences are decimal texts, so they are compared as integers. */

export const VISIBLE = 'AND hiddenLocally = 0';

export const beside = (comparison: '<' | '>' | '>=') =>
  `AND CAST(sequence AS INTEGER) ${comparison} CAST(? AS INTEGER)`;

export const countNewer = (conversationId: string, sequence: string): SqlStep => [
  `SELECT COUNT(*) AS count FROM local_messages WHERE conversationId = ? ${VISIBLE} ${beside('>')}`,
  [conversationId, sequence],
];
