import { createPeriodicYield } from '@/platform/periodic-yield';
import { randomBytes } from '@/platform/random';
import { createDevLogger } from '@/tools/dev-logger';
import { ensureDeviceRegistered } from './device-registration';
import { bytesToHex } from './encoding';
import { type KeyEnvelopeContext, openChatKey, type SealedKeyEnvelope, sealChatKey } from './envelopes';
import { type DeviceKeyPair, getOrCreateSigningIdentity } from './key-store';
import type { VersionedKey } from './stored-keys';

const log = createDevLogger('keys');

export interface KeySender {
  deviceId: string;
  signingPublicKey: string;
}

export interface PublicDevice extends KeySender {
  identityPublicKey: string;
}

export interface DeviceEnvelope {
  deviceId: string;
  /** A `SealedKeyEnvelope` as JSON text. */
  encryptedKey: string;
}

export function newVersionedKey(keyVersion: number): VersionedKey {
  return { keyVersion, kid: bytesToHex(randomBytes(16)), key: randomBytes(32) };
}

/** Creates one envelope per device. `conversationId` is what the key is for, see `KeyEnvelopeContext`. */
export async function encryptKeyForDevices(
  conversationId: string,
  { keyVersion, kid, key }: VersionedKey,
  devices: PublicDevice[],
): Promise<DeviceEnvelope[]> {
  const { deviceId: senderDeviceId } = await ensureDeviceRegistered();
  const signing = await getOrCreateSigningIdentity();
  const pause = createPeriodicYield();
  const envelopes: DeviceEnvelope[] = [];
  for (const { deviceId, identityPublicKey } of devices) {
    try {
      const sealed = await sealChatKey({
        chatKey: key,
        ctx: { conversationId, keyVersion, keyId: kid, recipientDeviceId: deviceId },
        recipientIdentityPublicKey: identityPublicKey,
        senderDeviceId,
        senderSigningPrivateKey: signing.privateKey,
        ephemeralSecret: randomBytes(32),
        nonce: randomBytes(24),
      });
      envelopes.push({ deviceId, encryptedKey: JSON.stringify(sealed) });
    } catch (error) {
      // A single device with a broken key must not keep everyone else from writing.
      log('device skipped: its key cannot be used', { deviceId, error: String(error) });
    }
    await pause();
  }
  return envelopes;
}

/** Throws unless a known device has encrypted exactly this key for this device. */
export async function decryptKeyEnvelope(
  encryptedKey: string,
  ctx: KeyEnvelopeContext,
  identity: DeviceKeyPair,
  senders: KeySender[],
): Promise<VersionedKey> {
  const sealed = JSON.parse(encryptedKey) as SealedKeyEnvelope;
  const key = await openChatKey({
    sealed,
    ctx,
    identityPrivateKey: identity.privateKey,
    identityPublicKey: identity.publicKey,
    senderSigningPublicKey: senders.find(({ deviceId }) => deviceId === sealed.sd)?.signingPublicKey,
  });
  return { keyVersion: ctx.keyVersion, kid: ctx.keyId, key };
}
