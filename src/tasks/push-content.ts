import { readEnvelope } from '@/model/readers/messages';
import {
  ifTold,
  isFilled,
  isInteger,
  isSequence,
  isTime,
  listOr,
  orNull,
  type Read,
  type ReadRecord,
  recordReader,
} from '@/model/readers/reader';
import type { MessageEnvelope } from '@/model/types/messages';
import type { PushCount, PushPreview } from '@/model/types/session';

/** A message as contained in a push. A slim one has no text, only an encrypted preview in its header. */
export type PushedEnvelope = MessageEnvelope & { slim?: boolean };

const text = orNull(isFilled);

const readPreview: ReadRecord<PushPreview> = recordReader(
  { conversationId: text, text, sentAt: orNull(isTime) },
  { senderId: ifTold(isFilled) },
);

const readCount: ReadRecord<PushCount> = recordReader(
  { conversationId: text, unreadCount: orNull(isInteger), inboxRevision: orNull(isSequence) },
  {},
);

const listParser =
  <Kind>(read: Read<Kind | null>) =>
  (json: string | undefined): Kind[] => {
    if (!json) return [];
    try {
      return listOr([], read)(JSON.parse(json));
    } catch {
      return []; // an unreadable list must not affect the others
    }
  };

export const parsePreviews = listParser<PushPreview>(readPreview);
export const parseEnvelopes = listParser<PushedEnvelope>(readEnvelope);
export const parseCounts = listParser<PushCount>(readCount);
