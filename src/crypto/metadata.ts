/**
 * Short texts that the server stores without being able to read them: titles, names of spaces, a user's notes
 * about contacts. They are encrypted if there is a key for them and scrambled otherwise. Reading never
 * rejects: an unreadable text is null.
 */
import { getActiveAccountScope } from '@/core/account-scope';
import { asLabel, asName } from '@/model/contents/values';
import { randomBytes } from '@/platform/random';
import { fallbackIfRefused } from '@/session/api-client';
import { getAccountKey, getAccountKeyVersion } from './account-key';
import { getMetaKey } from './chat-keys';
import { accountLabel, metaLabel, openText, parseSealedText, type SealedText, sealText } from './envelopes';
import {
  contactAliasGetOrDeriveKeyMaterial,
  contactNoteGetOrDeriveKeyMaterial,
  contactPhotoGetOrDeriveKeyMaterial,
  descramble,
  metadataGetOrDeriveKeyMaterial,
  parseStubEnvelope,
  type StubEnvelope,
  scramble,
  spaceNameGetOrDeriveKeyMaterial,
  topicKeyMaterialB64,
} from './legacy-stub';
import type { VersionedKey } from './stored-keys';
import { ensureMetaKey } from './writing-keys';

export type MetadataCryptoFormat = 'KEY_V2' | 'STUB_V1';

const SPACE_VERSION = 1;
const TOPIC_VERSION = 0;

function encryptWithKey(
  key: VersionedKey,
  format: SealedText['f'],
  label: string,
  plaintext: string,
): string {
  const { keyVersion: version, kid } = key;
  return sealText({ key: key.key, kid, version, format, label, plaintext, nonce: randomBytes(24) });
}

/** An encrypted text is never read as a scrambled one, even if its key is missing. */
async function decryptSealedText(
  sealed: SealedText,
  findKey: (version: number) => Promise<VersionedKey | null>,
  label: string,
): Promise<string | null> {
  try {
    const key = await findKey(sealed.v);
    return key?.kid === sealed.kid ? openText(key.key, sealed, label) : null;
  } catch {
    return null;
  }
}

async function descrambleText(
  ciphertext: string,
  findMaterial: (version: number, received: StubEnvelope) => Promise<string> | string,
  options?: { versioned: boolean },
): Promise<string | null> {
  try {
    const envelope = parseStubEnvelope(ciphertext, options);
    return envelope && descramble(await findMaterial(envelope.v, envelope), envelope);
  } catch {
    return null;
  }
}

type GroupField = 'title' | 'description' | 'topic';

async function encryptWithGroupKey(
  conversationId: string,
  field: GroupField,
  plaintext: string,
): Promise<string | null> {
  const key = await ensureMetaKey(conversationId);
  return key && encryptWithKey(key, 'm2', metaLabel(conversationId, field, key.keyVersion), plaintext);
}

/** Returns undefined for a text in another format. */
function decryptWithGroupKey(
  conversationId: string,
  field: GroupField,
  ciphertext: string,
): Promise<string | null> | undefined {
  const sealed = parseSealedText(ciphertext);
  if (sealed?.f !== 'm2') return undefined;
  const label = metaLabel(conversationId, field, sealed.v);
  return decryptSealedText(sealed, (version) => getMetaKey(conversationId, version), label);
}

/** Texts of an open group are not encrypted: they are for people outside it, who have none of its keys. */
async function encryptGroupText(
  conversationId: string,
  field: GroupField,
  metadataVersion: number,
  text: string,
  isOpen: boolean,
): Promise<{ ciphertext: string; metadataCryptoFormat: MetadataCryptoFormat }> {
  const sealed = isOpen ? null : await encryptWithGroupKey(conversationId, field, text);
  if (sealed) return { ciphertext: sealed, metadataCryptoFormat: 'KEY_V2' };
  const material = await metadataGetOrDeriveKeyMaterial(conversationId, metadataVersion);
  return { ciphertext: scramble(material, metadataVersion, text), metadataCryptoFormat: 'STUB_V1' };
}

/** Untrusted input: an admin of a group or space can store any text as its name. */
const toSafeName = async (decrypted: Promise<string | null>) => asName(await decrypted) ?? null;
const toSafeText = async (decrypted: Promise<string | null>) => asLabel(await decrypted) ?? null;

async function decryptGroupText(
  conversationId: string,
  field: GroupField,
  ciphertext: string,
): Promise<string | null> {
  const decrypted = decryptWithGroupKey(conversationId, field, ciphertext);
  return (
    decrypted ??
    descrambleText(ciphertext, (version, received) =>
      metadataGetOrDeriveKeyMaterial(conversationId, version, received),
    )
  );
}

/** `metadataVersion`: 1 for a new group, otherwise the stored one plus one. Rejects without the key. */
export async function encryptGroupTitle(
  conversationId: string,
  metadataVersion: number,
  title: string,
  isOpen = false,
) {
  const { ciphertext, ...format } = await encryptGroupText(
    conversationId,
    'title',
    metadataVersion,
    title,
    isOpen,
  );
  return { titleCiphertext: ciphertext, ...format };
}

export function decryptGroupTitle(conversationId: string, ciphertext: string): Promise<string | null> {
  return toSafeName(decryptGroupText(conversationId, 'title', ciphertext));
}

export async function encryptGroupDescription(
  conversationId: string,
  metadataVersion: number,
  description: string,
  isOpen = false,
) {
  const { ciphertext, ...format } = await encryptGroupText(
    conversationId,
    'description',
    metadataVersion,
    description,
    isOpen,
  );
  return { descriptionCiphertext: ciphertext, ...format };
}

export function decryptGroupDescription(conversationId: string, ciphertext: string): Promise<string | null> {
  return toSafeText(decryptGroupText(conversationId, 'description', ciphertext));
}

export async function encryptTopicTitle(conversationId: string, title: string): Promise<string> {
  const sealed = await encryptWithGroupKey(conversationId, 'topic', title);
  return sealed ?? scramble(topicKeyMaterialB64(conversationId), TOPIC_VERSION, title);
}

export async function decryptTopicTitle(conversationId: string, ciphertext: string): Promise<string | null> {
  const decrypted = decryptWithGroupKey(conversationId, 'topic', ciphertext);
  return toSafeName(
    decrypted ?? descrambleText(ciphertext, () => topicKeyMaterialB64(conversationId), { versioned: false }),
  );
}

/** For both the name and the description of a space. */
export async function encryptSpaceName(spaceId: string, text: string) {
  const material = await spaceNameGetOrDeriveKeyMaterial(spaceId);
  return { nameCiphertext: scramble(material, SPACE_VERSION, text), nameCryptoFormat: 'STUB_V1' as const };
}

const descrambleSpaceText = (spaceId: string, ciphertext: string) =>
  descrambleText(ciphertext, () => spaceNameGetOrDeriveKeyMaterial(spaceId));

export const decryptSpaceName = (spaceId: string, ciphertext: string): Promise<string | null> =>
  toSafeName(descrambleSpaceText(spaceId, ciphertext));

export const decryptSpaceDescription = (spaceId: string, ciphertext: string): Promise<string | null> =>
  toSafeText(descrambleSpaceText(spaceId, ciphertext));

/** Creates functions for a user's data about a contact. Only the user's own devices have the account key. */
function createContactCipher(
  field: 'alias' | 'note' | 'photo',
  findMaterial: (contactUserId: string, version: number) => Promise<string>,
) {
  return {
    async encrypt(contactUserId: string, version: number, text: string): Promise<string> {
      const userId = getActiveAccountScope();
      // Rejects after a lost connection: the server operator could read a scrambled text.
      const key = userId ? await fallbackIfRefused(getAccountKey(), null) : null;
      if (userId && key) {
        return encryptWithKey(key, 'a2', accountLabel(userId, field, contactUserId, key.keyVersion), text);
      }
      return scramble(await findMaterial(contactUserId, version), version, text);
    },

    async decrypt(contactUserId: string, ciphertext: string): Promise<string | null> {
      const sealed = parseSealedText(ciphertext);
      if (sealed?.f !== 'a2') {
        return descrambleText(ciphertext, (version) => findMaterial(contactUserId, version));
      }
      const userId = getActiveAccountScope();
      if (!userId) return null;
      return decryptSealedText(
        sealed,
        getAccountKeyVersion,
        accountLabel(userId, field, contactUserId, sealed.v),
      );
    },
  };
}

export const { encrypt: encryptContactAlias, decrypt: decryptContactAlias } = createContactCipher(
  'alias',
  contactAliasGetOrDeriveKeyMaterial,
);
export const { encrypt: encryptContactNote, decrypt: decryptContactNote } = createContactCipher(
  'note',
  contactNoteGetOrDeriveKeyMaterial,
);
export const { encrypt: encryptContactPhoto, decrypt: decryptContactPhoto } = createContactCipher(
  'photo',
  contactPhotoGetOrDeriveKeyMaterial,
);
