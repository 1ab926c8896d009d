/** The parts of a message that the client provides, whether it is posted now or later. */
import type { CryptoFormat } from '../../src/model/types/messages';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, integer, optionalText, record, text } from '../core/input.ts';
import { requireOwnDevice } from './devices.ts';

/** Leaves space for small images, which are embedded in the text. */
export const MAX_CIPHERTEXT_LENGTH = 5_000_000;
const MAX_HEADER_LENGTH = 200_000;

export function readMessageMetadata(core: Core, userId: string, deviceId: string | null, body: Fields) {
  const senderDeviceId = optionalText(body, 'senderDeviceId', { max: 100 }) || deviceId;
  if (senderDeviceId) requireOwnDevice(core, userId, senderDeviceId);
  return {
    senderId: userId,
    senderDeviceId,
    clientMessageId: text(body, 'clientMessageId', { max: 100 }),
    replyToMessageId: optionalText(body, 'replyToMessageId', { max: 100 }) || null,
    threadId: optionalText(body, 'threadId', { max: 100 }) || null,
  };
}

export function readEncryptedText(body: Fields) {
  return {
    ciphertext: text(body, 'ciphertext', { max: MAX_CIPHERTEXT_LENGTH }),
    cryptoFormat: text(body, 'cryptoFormat', { pattern: /^(KEY_V2|STUB_V1)$/ }) as CryptoFormat,
    keyVersion: body.keyVersion == null ? null : integer(body, 'keyVersion'),
    messageHeader: readHeader(body),
  };
}

function readHeader(body: Fields) {
  if (body.messageHeader == null) return null;
  const header = JSON.stringify(record(body, 'messageHeader'));
  if (header.length > MAX_HEADER_LENGTH) throw fail(400, 'bad or missing field: messageHeader');
  return header;
}
