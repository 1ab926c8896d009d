/** Past calls, and dialling by phone number. calls-signalling.ts handles calls in progress. */

import type { DialByPhoneResult } from '../../src/model/types/calls';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { type Account, normalizePhone } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail, isPermitted } from '../core/errors.ts';
import { integer, optionalTime, text } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { findLiveRecord } from './calls-signalling.ts';
import { deleteFromCallLog, describeCall, findCall, listCalls } from './calls-store.ts';
import { getOrCreateChat } from './chats.ts';
import { assertCanStartChat } from './parental-rules.ts';
import { matchPhones } from './people.ts';
import { hasBlocked, summarizePeople } from './people-summaries.ts';

export const callRoutes = defineRoutes((api) => {
  api.get('/calls', ({ core, account, deviceId, query }) => {
    const limit = integer(query, 'limit', { min: 1, max: 100, defaultValue: 30 });
    const page = { before: optionalTime(query, 'before'), limit: limit + 1 };
    const callsAndNext = listCalls(core, { userId: account.id, deviceId }, page);
    const calls = callsAndNext.slice(0, limit);
    const hasMore = callsAndNext.length > limit;
    const getPeerId = ({ callerId, calleeId }: (typeof calls)[number]) =>
      callerId === account.id ? calleeId : callerId;
    const people = summarizePeople(core, account.id, calls.map(getPeerId));
    return {
      calls: calls.map((call) => {
        const { id, displayName, username, avatarUrl } = people.get(getPeerId(call))!;
        return { call: describeCall(call), peer: { id, displayName, username, avatarUrl } };
      }),
      nextCursor: hasMore ? calls.at(-1)!.createdAt : null,
    };
  });

  api.get('/calls/:id', ({ core, account, params }) => {
    const pastCall = findCall(core, params.id);
    const call = pastCall ? describeCall(pastCall) : findLiveRecord(core, params.id);
    if (!call || ![call.callerId, call.calleeId].includes(account.id)) throw fail(404, 'no such call');
    return { call };
  });

  api.delete('/calls', ({ core, account }) => {
    deleteFromCallLog(core, account.id);
  });

  api.delete('/calls/:id', ({ core, account, params }) => {
    deleteFromCallLog(core, account.id, params.id);
  });

  api.post('/calls/dial-by-phone', ({ core, account, body }) =>
    dialByPhone(core, account, text(body, 'phone')),
  );
});

/** Users who cannot be found or messaged look like a busy number. */
function dialByPhone(core: Core, account: Account, phone: string): DialByPhoneResult {
  const peer = matchPhones(core, account, [normalizePhone(phone)])[0]?.profile;
  const canCall =
    peer &&
    peer.id !== account.id &&
    !hasBlocked(core, account.id, peer.id) &&
    isPermitted(() => assertCanStartChat(core, account.id, peer.id, LEGACY_SPACE_ID, { isDryRun: true }));
  if (!canCall) return { ok: false, reason: 'BUSY' };
  const { id } = getOrCreateChat(core, 'direct', LEGACY_SPACE_ID, account.id, peer.id);
  return { ok: true, conversationId: id, peer };
}
