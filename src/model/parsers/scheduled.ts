import { asObject } from '../contents/values';
import type { ScheduledMessageRecord } from '../types/scheduled';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';

const text = orNull(isFilled);
const time = orNull(isTime);
const number = orNull(isInteger);

export const parseScheduledMessage: RecordParser<ScheduledMessageRecord> = recordParser(
  {
    id: text,
    conversationId: text,
    senderId: text,
    cryptoFormat: text,
    ciphertext: text,
    createdAt: time,
  },
  {
    senderDeviceId: text,
    messageHeader: (value) => (isText(value) ? value : asObject(value)),
    trigger: or('AT_TIME', isText<ScheduledMessageRecord['trigger']>),
    scheduledAt: time,
    replyToMessageId: text,
    failureReason: text,
    repeatEvery: number,
    repeatUnit: orNull(isText<NonNullable<ScheduledMessageRecord['repeatUnit']>>),
    repeatCount: number,
    repeatUntil: time,
    sentCount: or(0, isInteger),
    enableDiscussion: or(false, isFlag),
  },
);
