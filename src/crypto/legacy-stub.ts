/**
 * The oldest text format, from before there were keys. It hides a text only from those who lack the
 * deployment's settings. Chats without a key and space names still use it.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { perAccount } from '@/core/account-store';
import { randomBytes } from '@/platform/random';
import { settings } from '@/settings';
import { base64ToBytes, bytesToBase64, bytesToText, textToBytes } from './encoding';
import {
  getContactAliasKeyMaterial,
  getContactNoteKeyMaterial,
  getContactPhotoKeyMaterial,
  getConversationKeyMaterial,
  getGroupMetadataKeyMaterial,
  getSpaceNameKeyMaterial,
  setContactAliasKeyMaterial,
  setContactNoteKeyMaterial,
  setContactPhotoKeyMaterial,
  setConversationKeyMaterial,
  setGroupMetadataKeyMaterial,
  setSpaceNameKeyMaterial,
} from './key-store';

const BLOCK_BYTES = 32;
const SPACE_VERSION = 1;

/** Stored as JSON in this order. */
export interface StubEnvelope {
  /** The version of the key material. */
  v: number;
  /** Base64 of 16 random bytes. The nonce is the base64 text itself. */
  n: string;
  c: string;
}

export type StubDecodeResult = { status: 'decoded'; text: string } | { status: 'failed'; reason: string };

function deriveMaterial(...parts: (string | number)[]): string {
  return bytesToBase64(sha256(textToBytes([settings.stubPepper, ...parts].join(':'))));
}

/** Keeps a long history from reading the same material from the key store again and again. */
const materialCache = perAccount(() => new Map<string, string>());

type ReadMaterial = (id: string, version: number) => Promise<string | null>;
type WriteMaterial = (id: string, version: number, material: string) => Promise<void>;

/** Real versions start at 0 and stay low. Material for any other version is derived each time. */
const isPlausibleVersion = (version: number) => Number.isInteger(version) && version >= 0 && version < 100;

/**
 * Stored material takes precedence over derived material. Pass `received` when reading a text: nothing is
 * stored if the text cannot be read or if its version is made up.
 */
function createMaterialReader(label: string | null, read: ReadMaterial, write: WriteMaterial) {
  return async (id: string, version: number, received?: StubEnvelope): Promise<string> => {
    const cache = materialCache();
    const cacheKey = JSON.stringify([label, id, version]);
    let material = cache.get(cacheKey) ?? (await read(id, version));
    if (!material) {
      material = deriveMaterial(...(label ? [label] : []), id, version);
      const canStore = !received || (isPlausibleVersion(version) && descramble(material, received) !== null);
      if (!canStore) return material;
      await write(id, version, material).catch(() => {}); // derived each time if the storage is full
    }
    cache.set(cacheKey, material);
    return material;
  };
}

const labels = settings.stubKindLabels;

export const stubGetOrDeriveKeyMaterial = createMaterialReader(
  null,
  getConversationKeyMaterial,
  setConversationKeyMaterial,
);
export const metadataGetOrDeriveKeyMaterial = createMaterialReader(
  labels.groupMetadata,
  getGroupMetadataKeyMaterial,
  setGroupMetadataKeyMaterial,
);
export const contactAliasGetOrDeriveKeyMaterial = createMaterialReader(
  labels.contactAlias,
  getContactAliasKeyMaterial,
  setContactAliasKeyMaterial,
);
export const contactNoteGetOrDeriveKeyMaterial = createMaterialReader(
  labels.contactNote,
  getContactNoteKeyMaterial,
  setContactNoteKeyMaterial,
);
export const contactPhotoGetOrDeriveKeyMaterial = createMaterialReader(
  labels.contactPhoto,
  getContactPhotoKeyMaterial,
  setContactPhotoKeyMaterial,
);
const getSpaceMaterial = createMaterialReader(
  labels.spaceText,
  getSpaceNameKeyMaterial,
  setSpaceNameKeyMaterial,
);

/** For both the name and the description of a space. */
export function spaceNameGetOrDeriveKeyMaterial(spaceId: string): Promise<string> {
  return getSpaceMaterial(spaceId, SPACE_VERSION);
}

export function topicKeyMaterialB64(conversationId: string): string {
  return deriveMaterial(labels.topicTitle, conversationId);
}

export function stubGenerateKeystream(keyMaterial: string, nonceText: string, length: number): Uint8Array {
  const stream = new Uint8Array(Math.ceil(length / BLOCK_BYTES) * BLOCK_BYTES);
  const prefixHash = sha256.create().update(textToBytes(`${keyMaterial}:${nonceText}:`));
  for (let block = 0; block * BLOCK_BYTES < length; block++) {
    stream.set(
      prefixHash
        .clone()
        .update(textToBytes(String(block)))
        .digest(),
      block * BLOCK_BYTES,
    );
  }
  return stream.subarray(0, length);
}

function xorWithKeystream(bytes: Uint8Array, keyMaterial: string, nonceText: string): Uint8Array {
  const stream = stubGenerateKeystream(keyMaterial, nonceText, bytes.length);
  return bytes.map((byte, index) => byte ^ stream[index]!);
}

/** Returns the JSON text of a `StubEnvelope`. */
export function scramble(keyMaterial: string, version: number, text: string): string {
  const n = bytesToBase64(randomBytes(16));
  const c = bytesToBase64(xorWithKeystream(textToBytes(settings.stubMarker + text), keyMaterial, n));
  return JSON.stringify({ v: version, n, c } satisfies StubEnvelope);
}

/** Returns null if the text was written with other key material. */
export function descramble(keyMaterial: string, { n, c }: Pick<StubEnvelope, 'n' | 'c'>): string | null {
  const text = bytesToText(xorWithKeystream(base64ToBytes(c), keyMaterial, n));
  return text.startsWith(settings.stubMarker) ? text.slice(settings.stubMarker.length) : null;
}

const isNonEmptyText = (value: unknown) => typeof value === 'string' && value !== '';

/**
 * Returns null for another format, and throws if the text is not JSON. Topic titles may lack their version.
 */
export function parseStubEnvelope(text: string, { versioned = true } = {}): StubEnvelope | null {
  const envelope = JSON.parse(text) as StubEnvelope | null;
  if (!isNonEmptyText(envelope?.n) || !isNonEmptyText(envelope?.c)) return null;
  const hasVersion = typeof envelope?.v === 'number';
  return hasVersion || !versioned ? envelope : null;
}

export async function prepareStubEnvelope(conversationId: string, keyVersion: number, plaintext: string) {
  const material = await stubGetOrDeriveKeyMaterial(conversationId, keyVersion);
  return {
    ciphertext: scramble(material, keyVersion, plaintext),
    cryptoFormat: 'STUB_V1' as const,
    messageHeader: null,
  };
}

/** Never rejects. */
export async function decodeStubEnvelope(
  conversationId: string,
  ciphertext: string,
): Promise<StubDecodeResult> {
  try {
    const envelope = parseStubEnvelope(ciphertext);
    if (!envelope) return { status: 'failed', reason: 'malformed-envelope' };
    const text = descramble(await stubGetOrDeriveKeyMaterial(conversationId, envelope.v, envelope), envelope);
    return text === null ? { status: 'failed', reason: 'marker-mismatch' } : { status: 'decoded', text };
  } catch (error) {
    return { status: 'failed', reason: (error instanceof Error && error.message) || 'exception' };
  }
}
