/**
 * The formats in which keys and texts are sent and stored. All functions are pure: callers provide the keys,
 * the randomness and the context that a text is bound to. Labels and the order of properties are part of the
 * formats: other devices cannot read data written after a change here.
 *
 * Short property names: `kid` is the id of a key, `epk` an ephemeral public key, `n` a nonce, `c` ciphertext.
 */
import { x25519 } from '@noble/curves/ed25519.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { aeadOpen, aeadSeal } from './aead';
import { sign, verify } from './curves';
import { base64ToBytes, bytesToBase64, bytesToText, joinBytes, textToBytes } from './encoding';

const KEY_BYTES = 32;
const NONCE_BYTES = 24;
const TAG_BYTES = 16;

/** The context that an encrypted key is bound to. */
export interface KeyEnvelopeContext {
  /** "account:" and the user's id for the account key. */
  conversationId: string;
  keyVersion: number;
  keyId: string;
  recipientDeviceId: string;
}

/** A key encrypted for one device and signed by the device that sends it. Sent as JSON text. */
export interface SealedKeyEnvelope {
  f: 'seal1';
  kid: string;
  epk: string;
  n: string;
  c: string;
  /** The sending device. */
  sd: string;
  sig: string;
}

/** The context that a message is bound to. */
export interface MessageCryptoContext {
  conversationId: string;
  /** The author, or the bot for a message under a bot's key. */
  senderId: string;
  keyVersion: number;
}

/** A message key encrypted for one device of a bot. */
export interface BotKeyWrap {
  /** User id of the bot. */
  to: string;
  /** Id of its device. */
  d: string;
  epk: string;
  n: string;
  c: string;
}

export interface KeyV2Header {
  v: 2;
  /** Version and id of the chat key. */
  kv: number;
  kid: string;
  /** The message key, encrypted with the chat key. */
  k: string;
  /** The slot of the chat key, if it is not the main one. */
  s?: string;
  /** The message key for each bot device that may read the message. */
  w?: BotKeyWrap[];
  /** The encrypted preview text for lists and notifications. */
  pv?: string;
}

/** A short text encrypted with a group's metadata key ("m2") or with the account key ("a2"). */
export interface SealedText {
  f: 'm2' | 'a2';
  v: number;
  kid: string;
  n: string;
  c: string;
}

function joinLabel(prefix: string, ...parts: (string | number)[]): string {
  return [prefix, ...parts].join('|');
}

const envelopeLabel = (context: KeyEnvelopeContext) =>
  joinLabel(
    'kp-env-v1',
    context.conversationId,
    context.keyVersion,
    context.keyId,
    context.recipientDeviceId,
  );

const signatureLabel = (
  context: KeyEnvelopeContext,
  { sd, epk, n, c }: Pick<SealedKeyEnvelope, 'sd' | 'epk' | 'n' | 'c'>,
) =>
  joinLabel(
    'kp-env-sig-v1',
    context.conversationId,
    context.keyVersion,
    context.keyId,
    context.recipientDeviceId,
    sd,
    epk,
    n,
    c,
  );

const messageKeyLabel = (context: MessageCryptoContext, slot: string | undefined) =>
  joinLabel(
    'kp-mk-v2',
    context.conversationId,
    context.senderId,
    context.keyVersion,
    ...(slot ? [slot] : []),
  );

const bodyLabel = (context: MessageCryptoContext) =>
  joinLabel('kp-msg-v2', context.conversationId, context.senderId, context.keyVersion);

const botWrapLabel = (context: MessageCryptoContext, botDeviceId: string) =>
  joinLabel('kp-mkbot-v1', context.conversationId, context.senderId, context.keyVersion, botDeviceId);

export function metaLabel(conversationId: string, field: string, keyVersion: number): string {
  return joinLabel('kp-meta-v1', conversationId, field, keyVersion);
}

export function accountLabel(
  accountScope: string,
  field: string,
  contactUserId: string,
  keyVersion: number,
): string {
  return joinLabel('kp-acct-v1', accountScope, field, contactUserId, keyVersion);
}

function requireLength(bytes: Uint8Array, length: number, name: string) {
  if (bytes.length !== length) throw new Error(`${name} must be ${length} bytes`);
}

/** Derives the key that sender and recipient share. */
function deriveSealingKey(
  sharedSecret: Uint8Array,
  ephemeralPublic: Uint8Array,
  recipientPublic: Uint8Array,
) {
  const salt = joinBytes(ephemeralPublic, recipientPublic);
  return hkdf(sha256, sharedSecret, salt, textToBytes('kp-seal-v1'), KEY_BYTES);
}

/** Encrypts a key with a public key. Decrypting it requires the private key and the same label. */
function sealToDevice(
  key: Uint8Array,
  recipientPublicKey: string,
  ephemeralSecret: Uint8Array,
  nonce: Uint8Array,
  label: string,
) {
  const recipient = base64ToBytes(recipientPublicKey);
  const ephemeral = x25519.getPublicKey(ephemeralSecret);
  const sealingKey = deriveSealingKey(
    x25519.getSharedSecret(ephemeralSecret, recipient),
    ephemeral,
    recipient,
  );
  return {
    epk: bytesToBase64(ephemeral),
    n: bytesToBase64(nonce),
    c: bytesToBase64(aeadSeal(sealingKey, nonce, key, label)),
  };
}

function openOnDevice(
  { epk, n, c }: { epk: string; n: string; c: string },
  identityPrivateKey: string,
  identityPublicKey: string,
  label: string,
): Uint8Array {
  const ephemeral = base64ToBytes(epk);
  const sharedSecret = x25519.getSharedSecret(base64ToBytes(identityPrivateKey), ephemeral);
  const sealingKey = deriveSealingKey(sharedSecret, ephemeral, base64ToBytes(identityPublicKey));
  return aeadOpen(sealingKey, base64ToBytes(n), base64ToBytes(c), label);
}

export async function sealChatKey(input: {
  chatKey: Uint8Array;
  ctx: KeyEnvelopeContext;
  recipientIdentityPublicKey: string;
  senderDeviceId: string;
  senderSigningPrivateKey: string;
  ephemeralSecret: Uint8Array;
  nonce: Uint8Array;
}): Promise<SealedKeyEnvelope> {
  const { chatKey, ctx, ephemeralSecret, nonce } = input;
  requireLength(chatKey, KEY_BYTES, 'chat key');
  requireLength(ephemeralSecret, KEY_BYTES, 'ephemeral secret');
  requireLength(nonce, NONCE_BYTES, 'nonce');
  const sealed = sealToDevice(
    chatKey,
    input.recipientIdentityPublicKey,
    ephemeralSecret,
    nonce,
    envelopeLabel(ctx),
  );
  const signedText = signatureLabel(ctx, { sd: input.senderDeviceId, ...sealed });
  const signature = await sign(textToBytes(signedText), base64ToBytes(input.senderSigningPrivateKey));
  return {
    f: 'seal1',
    kid: ctx.keyId,
    ...sealed,
    sd: input.senderDeviceId,
    sig: bytesToBase64(signature),
  };
}

/** `senderSigningPublicKey` is the key that the caller knows for the device named in the envelope. */
export async function openChatKey(input: {
  sealed: SealedKeyEnvelope;
  ctx: KeyEnvelopeContext;
  identityPrivateKey: string;
  identityPublicKey: string;
  senderSigningPublicKey: string | undefined;
}): Promise<Uint8Array> {
  const { sealed, ctx, senderSigningPublicKey } = input;
  if (sealed.f !== 'seal1') throw new Error('unknown envelope format');
  if (sealed.kid !== ctx.keyId) throw new Error('envelope is for another key');
  if (!senderSigningPublicKey || !(await isSignedBy(senderSigningPublicKey, sealed, ctx))) {
    throw new Error('envelope signature does not verify');
  }
  const key = openOnDevice(sealed, input.identityPrivateKey, input.identityPublicKey, envelopeLabel(ctx));
  requireLength(key, KEY_BYTES, 'chat key');
  return key;
}

async function isSignedBy(signingPublicKey: string, sealed: SealedKeyEnvelope, ctx: KeyEnvelopeContext) {
  const signedText = textToBytes(signatureLabel(ctx, sealed));
  try {
    return await verify(base64ToBytes(sealed.sig), signedText, base64ToBytes(signingPublicKey));
  } catch {
    return false; // a key or signature of the wrong length
  }
}

/** Every message has its own key, so that a bot can read a single message without access to the chat. */
export function encryptMessage(input: {
  chatKey: Uint8Array;
  keyId: string;
  ctx: MessageCryptoContext;
  plaintext: string;
  messageKey: Uint8Array;
  nonce: Uint8Array;
  wrapNonce: Uint8Array;
  slot?: string;
}): { ciphertext: string; header: KeyV2Header } {
  const { chatKey, ctx, messageKey, wrapNonce, slot } = input;
  requireLength(chatKey, KEY_BYTES, 'chat key');
  requireLength(wrapNonce, NONCE_BYTES, 'nonce');
  requireLength(messageKey, KEY_BYTES, 'message key');
  const wrapped = aeadSeal(chatKey, wrapNonce, messageKey, messageKeyLabel(ctx, slot));
  const header: KeyV2Header = {
    v: 2,
    kv: ctx.keyVersion,
    kid: input.keyId,
    k: bytesToBase64(joinBytes(wrapNonce, wrapped)),
    ...(slot ? { s: slot } : {}),
  };
  return { ciphertext: encryptWithMessageKey(messageKey, ctx, input.plaintext, input.nonce), header };
}

/** Encrypts a body, a preview or an edited body; all have the same format. */
export function encryptWithMessageKey(
  messageKey: Uint8Array,
  ctx: MessageCryptoContext,
  plaintext: string,
  nonce: Uint8Array,
): string {
  requireLength(messageKey, KEY_BYTES, 'message key');
  requireLength(nonce, NONCE_BYTES, 'nonce');
  return bytesToBase64(joinBytes(nonce, aeadSeal(messageKey, nonce, textToBytes(plaintext), bodyLabel(ctx))));
}

/** Decrypts a nonce followed by its ciphertext. */
function decryptWithNonce(key: Uint8Array, text: string, label: string, name: string): Uint8Array {
  const bytes = base64ToBytes(text);
  if (bytes.length < NONCE_BYTES + TAG_BYTES) throw new Error(`malformed ${name}`);
  return aeadOpen(key, bytes.subarray(0, NONCE_BYTES), bytes.subarray(NONCE_BYTES), label);
}

export function unwrapMessageKey(
  chatKey: Uint8Array,
  header: KeyV2Header,
  ctx: MessageCryptoContext,
): Uint8Array {
  const messageKey = decryptWithNonce(chatKey, header.k, messageKeyLabel(ctx, header.s), 'message key');
  requireLength(messageKey, KEY_BYTES, 'message key');
  return messageKey;
}

export function decryptWithMessageKey(
  messageKey: Uint8Array,
  ctx: MessageCryptoContext,
  ciphertext: string,
): string {
  return bytesToText(decryptWithNonce(messageKey, ciphertext, bodyLabel(ctx), 'ciphertext'));
}

export function decryptMessage(
  chatKey: Uint8Array,
  header: KeyV2Header,
  ctx: MessageCryptoContext,
  ciphertext: string,
): string {
  return decryptWithMessageKey(unwrapMessageKey(chatKey, header, ctx), ctx, ciphertext);
}

export function decryptPreview(
  chatKey: Uint8Array,
  header: KeyV2Header,
  ctx: MessageCryptoContext,
): string | null {
  if (!header.pv) return null;
  try {
    return decryptMessage(chatKey, header, ctx, header.pv);
  } catch {
    return null; // the message itself may still be readable
  }
}

export function isKeyV2Header(value: unknown): value is KeyV2Header {
  const header = value as KeyV2Header | null | undefined;
  return (
    typeof header === 'object' &&
    header?.v === 2 &&
    typeof header.kv === 'number' &&
    typeof header.kid === 'string' &&
    typeof header.k === 'string'
  );
}

export function sealMessageKeyToBot(input: {
  messageKey: Uint8Array;
  ctx: MessageCryptoContext;
  botUserId: string;
  botDeviceId: string;
  botIdentityPublicKey: string;
  ephemeralSecret: Uint8Array;
  nonce: Uint8Array;
}): BotKeyWrap {
  const { ctx, botDeviceId, ephemeralSecret, nonce } = input;
  requireLength(ephemeralSecret, KEY_BYTES, 'ephemeral secret');
  requireLength(nonce, NONCE_BYTES, 'nonce');
  const sealed = sealToDevice(
    input.messageKey,
    input.botIdentityPublicKey,
    ephemeralSecret,
    nonce,
    botWrapLabel(ctx, botDeviceId),
  );
  return { to: input.botUserId, d: botDeviceId, ...sealed };
}

/** Decrypts a message key on the bot's side. */
export function openMessageKeyAsBot(input: {
  wrap: BotKeyWrap;
  ctx: MessageCryptoContext;
  identityPrivateKey: string;
  identityPublicKey: string;
}): Uint8Array {
  const { wrap, ctx, identityPrivateKey, identityPublicKey } = input;
  const messageKey = openOnDevice(wrap, identityPrivateKey, identityPublicKey, botWrapLabel(ctx, wrap.d));
  requireLength(messageKey, KEY_BYTES, 'message key');
  return messageKey;
}

export function sealText(input: {
  key: Uint8Array;
  kid: string;
  version: number;
  format: SealedText['f'];
  label: string;
  plaintext: string;
  nonce: Uint8Array;
}): string {
  requireLength(input.key, KEY_BYTES, 'key');
  requireLength(input.nonce, NONCE_BYTES, 'nonce');
  const sealed: SealedText = {
    f: input.format,
    v: input.version,
    kid: input.kid,
    n: bytesToBase64(input.nonce),
    c: bytesToBase64(aeadSeal(input.key, input.nonce, textToBytes(input.plaintext), input.label)),
  };
  return JSON.stringify(sealed);
}

export function openText(key: Uint8Array, sealed: SealedText, label: string): string {
  return bytesToText(aeadOpen(key, base64ToBytes(sealed.n), base64ToBytes(sealed.c), label));
}

/** Returns null for any text in another format, including the legacy one. */
export function parseSealedText(text: string | null | undefined): SealedText | null {
  if (!text?.startsWith('{')) return null;
  try {
    const { f, v, kid, n, c } = JSON.parse(text);
    const isValid =
      (f === 'm2' || f === 'a2') &&
      typeof v === 'number' &&
      isNonEmptyString(kid) &&
      isNonEmptyString(n) &&
      isNonEmptyString(c);
    return isValid ? { f, v, kid, n, c } : null;
  } catch {
    return null;
  }
}

const isNonEmptyString = (value: unknown) => typeof value === 'string' && value !== '';

/** "missing_session": the key has not arrived yet; decode again when `onChatKeysChanged` fires. */
export type EnvelopeDecodeResult =
  | { status: 'decoded'; text: string; reason?: undefined }
  | { status: 'failed' | 'missing_session'; reason: string; text?: undefined };
