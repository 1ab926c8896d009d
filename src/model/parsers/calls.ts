import type {
  CallHistoryEntry,
  CallHistoryPage,
  CallPerson,
  CallRecord,
  DialByPhoneResult,
  IncomingCallEvent,
} from '../types/calls';
import {
  isFilled,
  isInteger,
  isText,
  isTime,
  listOr,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';
import { parseName, parsePerson } from './people';

const text = orNull(isFilled);

export const parseCall: RecordParser<CallRecord> = recordParser(
  { id: text, conversationId: text },
  {
    callerId: or('', isText),
    calleeId: or('', isText),
    media: or('AUDIO', isText<CallRecord['media']>),
    transport: or('P2P', isText),
    status: or('', isText),
    endReason: orNull(isText),
    durationSeconds: orNull(isInteger),
    createdAt: or('', isTime),
    connectedAt: orNull(isTime),
    endedAt: orNull(isTime),
  },
);

const parseCallPerson: RecordParser<CallPerson> = recordParser(
  { id: text },
  { displayName: parseName, username: orNull(isText), avatarUrl: orNull(isText) },
);

export const parseIncomingCall: RecordParser<IncomingCallEvent> = recordParser(
  { call: parseCall, caller: parseCallPerson },
  { expiresAt: or('', isTime) },
);

const parseHistoryEntry: RecordParser<CallHistoryEntry> = recordParser(
  { call: parseCall, peer: parseCallPerson },
  {},
);

export const parseCallHistory: RecordParser<CallHistoryPage> = recordParser(
  { calls: listOr(null, parseHistoryEntry) },
  { nextCursor: orNull(isFilled) },
);

const parseDialedPerson = recordParser({ conversationId: text, peer: parsePerson }, {});

/** Treats a response without a person to call as a busy number. */
export function parseDialResult(value: unknown): DialByPhoneResult {
  const dialed = parseDialedPerson(value);
  return dialed ? { ...dialed, ok: true } : { ok: false, reason: 'BUSY' };
}
