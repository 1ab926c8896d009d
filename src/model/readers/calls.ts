import type {
  CallHistoryEntry,
  CallHistoryPage,
  CallPerson,
  CallRecord,
  DialByPhoneResult,
  IncomingCallEvent,
} from '../types/calls';
import { readName, readPerson as readUser } from './people';
import {
  isFilled,
  isInteger,
  isText,
  isTime,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

const text = orNull(isFilled);

export const readCall: ReadRecord<CallRecord> = recordReader(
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

const readPerson: ReadRecord<CallPerson> = recordReader(
  { id: text },
  { displayName: readName, username: orNull(isText), avatarUrl: orNull(isText) },
);

export const readIncomingCall: ReadRecord<IncomingCallEvent> = recordReader(
  { call: readCall, caller: readPerson },
  { expiresAt: or('', isTime) },
);

const readHistoryEntry: ReadRecord<CallHistoryEntry> = recordReader({ call: readCall, peer: readPerson }, {});

export const readCallHistory: ReadRecord<CallHistoryPage> = recordReader(
  { calls: listOr(null, readHistoryEntry) },
  { nextCursor: orNull(isFilled) },
);

const readDialled = recordReader({ conversationId: text, peer: readUser }, {});

/** A response that names no one to call counts as a busy number. */
export function readDialAnswer(value: unknown): DialByPhoneResult {
  const found = readDialled(value);
  return found ? { ...found, ok: true } : { ok: false, reason: 'BUSY' };
}
