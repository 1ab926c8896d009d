/** Envelopes: a key encrypted for one device, opaque to the server except for the sender it names. */
import { createPublicKey, diffieHellman, generateKeyPairSync } from 'node:crypto';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, isRecord, records, text } from '../core/input.ts';
import { type Device, requireOwnDevice } from './devices.ts';

export interface Envelope {
  deviceId: string;
  encryptedKey: string;
  /** Recipients need it even after the sender's device was removed. */
  senderSigningPublicKey: string;
}

/** Rejects envelopes that name another user's device as the sender. */
export function readEnvelopes(core: Core, body: Fields, userId: string): Envelope[] {
  const senders = new Map<string, Device>();
  return records(body, 'envelopes', 200).map((envelope) => {
    const encryptedKey = text(envelope, 'encryptedKey', { max: 5000 });
    const senderId = readSenderId(encryptedKey);
    const sender = senders.get(senderId) ?? requireOwnDevice(core, userId, senderId);
    senders.set(senderId, sender);
    return {
      deviceId: text(envelope, 'deviceId', { max: 100 }),
      encryptedKey,
      senderSigningPublicKey: sender.signingPublicKey,
    };
  });
}

/** DER prefix for a raw X25519 public key, so that Node can read it. */
const X25519_PREFIX = Buffer.from('302a300506032b656e032100', 'hex');
const { privateKey } = generateKeyPairSync('x25519');

/** A few public keys yield no shared secret. Such a device must not prevent everyone else from writing. */
export function canEncryptTo(identityPublicKey: string) {
  const key = Buffer.concat([X25519_PREFIX, Buffer.from(identityPublicKey, 'base64')]);
  try {
    diffieHellman({ privateKey, publicKey: createPublicKey({ key, format: 'der', type: 'spki' }) });
    return true;
  } catch {
    return false;
  }
}

function readSenderId(encryptedKey: string) {
  let content: unknown;
  try {
    content = JSON.parse(encryptedKey);
  } catch {
    throw fail(400, 'encryptedKey is not JSON');
  }
  if (!isRecord(content)) throw fail(400, 'encryptedKey is not an object');
  return text(content, 'sd', { max: 100 });
}
