/**
 * Text format of chats without a key. This is not encryption: anyone with the settings can read it. Demo
 * users and bots write it; the server reads it for messages to bots and for the files of a post.
 */
import { createHash, randomBytes } from 'node:crypto';
import { LOCAL_SERVER_VALUES } from '../../src/local-server-values.ts';

type Kind = keyof typeof LOCAL_SERVER_VALUES.stubKindLabels;

const pepper = process.env.EXPO_PUBLIC_STUB_PEPPER || LOCAL_SERVER_VALUES.stubPepper;
const marker = process.env.EXPO_PUBLIC_STUB_MARKER || LOCAL_SERVER_VALUES.stubMarker;
const configuredLabels = process.env.EXPO_PUBLIC_STUB_KIND_LABELS?.split(',') ?? [];

function getKindLabel(kind: Kind) {
  const kinds = Object.keys(LOCAL_SERVER_VALUES.stubKindLabels);
  const configured =
    configuredLabels.length === kinds.length ? configuredLabels[kinds.indexOf(kind)] : undefined;
  return configured ?? LOCAL_SERVER_VALUES.stubKindLabels[kind];
}

export function messageStub(conversationId: string, text: string) {
  return encode([pepper, conversationId, 0], 0, text);
}

/** Returns null for any other format. */
export function readMessageStub(conversationId: string, stub: string) {
  try {
    const { v: version, n: nonce, c: content } = JSON.parse(stub);
    const bytes = applyKeystream([pepper, conversationId, version], nonce, Buffer.from(content, 'base64'));
    const text = bytes.toString('utf8');
    return text.startsWith(marker) ? text.slice(marker.length) : null;
  } catch {
    return null;
  }
}

/** Encodes the title or description of a group. `metadataVersion` is the version it is stored with. */
export function groupStub(conversationId: string, metadataVersion: number, text: string) {
  return encode(
    [pepper, getKindLabel('groupMetadata'), conversationId, metadataVersion],
    metadataVersion,
    text,
  );
}

export function topicStub(conversationId: string, text: string) {
  return encode([pepper, getKindLabel('topicTitle'), conversationId], 0, text);
}

export function spaceStub(spaceId: string, text: string) {
  return encode([pepper, getKindLabel('spaceText'), spaceId, 1], 1, text);
}

function encode(keyParts: (string | number)[], version: number, text: string) {
  const nonce = randomBytes(16).toString('base64');
  const content = applyKeystream(keyParts, nonce, Buffer.from(marker + text, 'utf8'));
  return JSON.stringify({ v: version, n: nonce, c: content.toString('base64') });
}

/** Length of a SHA-256 hash. */
const BLOCK_BYTES = 32;

/** Works in place; a second call restores the content. */
function applyKeystream(keyParts: (string | number)[], nonce: string, content: Buffer) {
  const key = createHash('sha256').update(keyParts.join(':')).digest('base64');
  for (let start = 0; start < content.length; start += BLOCK_BYTES) {
    const stream = createHash('sha256')
      .update(`${key}:${nonce}:${start / BLOCK_BYTES}`)
      .digest();
    for (const [index, byte] of content.subarray(start, start + BLOCK_BYTES).entries()) {
      content[start + index] = byte ^ stream[index]!;
    }
  }
  return content;
}
