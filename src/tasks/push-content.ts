import { parseEnvelope } from '@/model/parsers/messages';
import {
  isFilled,
  isInteger,
  isSequence,
  isTime,
  listOr,
  optional,
  orNull,
  type Parser,
  type RecordParser,
  recordParser,
} from '@/model/parsers/parser';
import type { MessageEnvelope } from '@/model/types/messages';
import type { PushCount, PushPreview } from '@/model/types/session';

/** A message as contained in a push. A slim one has no text, only an encrypted preview in its header. */
export type PushedEnvelope = MessageEnvelope & { slim?: boolean };

const text = orNull(isFilled);

const parsePreview: RecordParser<PushPreview> = recordParser(
  { conversationId: text, text, sentAt: orNull(isTime) },
  { senderId: optional(isFilled) },
);

const parseCount: RecordParser<PushCount> = recordParser(
  { conversationId: text, unreadCount: orNull(isInteger), inboxRevision: orNull(isSequence) },
  {},
);

const listParser =
  <Item>(parseItem: Parser<Item | null>) =>
  (json: string | undefined): Item[] => {
    if (!json) return [];
    try {
      return listOr([], parseItem)(JSON.parse(json));
    } catch {
      return []; // an unreadable list must not affect the others
    }
  };

export const parsePreviews = listParser<PushPreview>(parsePreview);
export const parseEnvelopes = listParser<PushedEnvelope>(parseEnvelope);
export const parseCounts = listParser<PushCount>(parseCount);
