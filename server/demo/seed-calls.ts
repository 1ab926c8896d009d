/** Past calls of the first demo user, including calls with people she has not written to yet. */
import { randomUUID } from 'node:crypto';
import type { CallEndReason, CallMedia } from '../../src/model/types/calls';
import { recordCall } from '../api/calls-store.ts';
import { findChat } from '../api/chats.ts';
import { createDemoActions, type DemoTools, findPeople, LENA, MARINA, TIMUR } from './demo-actions.ts';

interface PastCall {
  daysAgo: number;
  isOutgoing: boolean;
  media: CallMedia;
  endReason: CallEndReason;
  durationSeconds: number | null;
}

const DAY_MS = 24 * 3_600_000;
const ANSWERED_AFTER_SECONDS = 5;
const UNANSWERED_SECONDS = 20;

const CALLS: [person: number, PastCall[]][] = [
  [
    TIMUR,
    [
      { daysAgo: 16.1, isOutgoing: false, media: 'AUDIO', endReason: 'HANGUP', durationSeconds: 724 },
      { daysAgo: 9.1, isOutgoing: true, media: 'VIDEO', endReason: 'HANGUP', durationSeconds: 1815 },
      { daysAgo: 9.04, isOutgoing: true, media: 'AUDIO', endReason: 'BUSY', durationSeconds: null },
      { daysAgo: 8.1, isOutgoing: false, media: 'VIDEO', endReason: 'CANCELLED', durationSeconds: null },
    ],
  ],
  [
    LENA,
    [
      { daysAgo: 13.1, isOutgoing: true, media: 'AUDIO', endReason: 'MISSED', durationSeconds: null },
      { daysAgo: 13.04, isOutgoing: false, media: 'AUDIO', endReason: 'HANGUP', durationSeconds: 48 },
    ],
  ],
];

export async function seedCalls(tools: DemoTools) {
  const { core } = tools;
  const accounts = findPeople(tools);
  const { getId, openDirect } = createDemoActions(tools, accounts);
  const start = core.clock.now();
  for (const [person, calls] of CALLS) {
    if (!accounts[MARINA] || !accounts[person]) continue;
    core.clock.set(start - calls[0]!.daysAgo * DAY_MS); // the first call creates the chat
    const conversationId = await openDirect(MARINA, person);
    if (findChat(core, conversationId)?.lastSequence) continue; // old calls would appear below newer messages
    for (const { daysAgo, isOutgoing, media, endReason, durationSeconds } of calls) {
      core.clock.set(start - daysAgo * DAY_MS);
      const createdAt = core.clock.iso();
      const totalSeconds =
        durationSeconds === null ? UNANSWERED_SECONDS : ANSWERED_AFTER_SECONDS + durationSeconds;
      core.clock.set(core.clock.now() + totalSeconds * 1000);
      recordCall(core, {
        id: randomUUID(),
        conversationId,
        callerId: getId(isOutgoing ? MARINA : person),
        calleeId: getId(isOutgoing ? person : MARINA),
        media,
        endReason,
        durationSeconds,
        createdAt,
        connectedAt: durationSeconds === null ? null : core.clock.iso(-durationSeconds * 1000),
        endedAt: core.clock.iso(),
      });
    }
  }
}
