import { applicationId } from 'expo-application';
import {
  clearSharedPayloads,
  getResolvedSharedPayloadsAsync,
  getSharedPayloads,
  type ResolvedSharePayload,
  type SharePayload,
} from 'expo-sharing';
import { Linking } from 'react-native';
import { cachePath, fileExists, moveFile } from './files';
import { randomUuid } from './random';
import type { SharedMediaItem, ShareIntentModule } from './share-intent-types';

/** The URL with which the package opens the app for every share. */
const ADDRESS = 'kestrup://expo-sharing';

/** Content shared by other apps, for builds without the native module. It is returned again until cleared. */
export const receivedShares: ShareIntentModule = {
  getInitialSharedText: async () => takeText(),
  getInitialSharedMedia: takeFiles,
  addListener(event: string, listener: (share: { text: string } & { items: SharedMediaItem[] }) => void) {
    return Linking.addEventListener('url', async ({ url }) => {
      if (!url.startsWith(ADDRESS)) return;
      const text = event === 'onShareText' ? takeText() : null;
      const items = event === 'onShareMedia' ? await takeFiles() : [];
      if (text || items.length > 0) listener({ text: text ?? '', items });
    });
  },
};

/**
 * Returns the text unchanged. The package's other method would request the site of a link, and fail offline.
 */
function takeText(): string | null {
  const text = getSharedPayloads().find(isText);
  if (!text) return null;
  clearSharedPayloads();
  return text.value;
}

const isText = ({ shareType }: SharePayload) => shareType === 'text' || shareType === 'url';

async function takeFiles(): Promise<SharedMediaItem[]> {
  const shares = getSharedPayloads();
  if (shares.length === 0 || shares.some(isText)) return [];
  const items: SharedMediaItem[] = [];
  for (const share of await getResolvedSharedPayloadsAsync()) {
    const item = isForeign(share) && (await keepCopy(share));
    if (item) items.push(item);
  }
  // Whatever was shared in the meantime still has to be read.
  if (JSON.stringify(getSharedPayloads()) === JSON.stringify(shares)) clearSharedPayloads();
  return items;
}

/**
 * The package reads any file that another app names, even our own data, and its copy does not show where it
 * came from.
 */
const isForeign = ({ value }: ResolvedSharePayload) =>
  value.startsWith('content://') && !value.startsWith(`content://${applicationId}.`);

/** Clearing deletes the package's copy, so it is moved. Null for a file that could not be read. */
async function keepCopy(share: ResolvedSharePayload): Promise<SharedMediaItem | null> {
  const copy = share.contentUri?.replace(/^file:\/+/, 'file:///');
  if (!copy || !fileExists(copy)) return null;
  const name = share.originalName || 'file';
  const [ending = ''] = /\.\w{1,8}$/.exec(name) ?? [];
  const uri = cachePath(`shared-${randomUuid()}${ending}`);
  await moveFile(copy, uri);
  return { uri, mimeType: share.mimeType ?? 'application/octet-stream', name };
}
