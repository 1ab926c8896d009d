import {
  clearSharedPayloads,
  getResolvedSharedPayloadsAsync,
  getSharedPayloads,
  type ResolvedSharePayload,
  type SharePayload,
} from 'expo-sharing';
import { Linking } from 'react-native';
import { isContentOfOtherApp } from './content-uri';
import { cachePath, fileExists, moveFile } from './files';
import { randomUuid } from './random';
import type { SharedMediaItem, ShareIntentModule } from './share-intent-types';

/** The URL with which expo-sharing opens the app for every share. */
const SHARE_URL = 'kestrup://expo-sharing';

/**
 * Content shared by other apps, for builds without the native module. The package repeats it until cleared.
 */
export const receivedShares: ShareIntentModule = {
  getInitialSharedText: async () => consumeText(),
  getInitialSharedMedia: consumeFiles,
  addListener(event: string, listener: (share: { text: string } & { items: SharedMediaItem[] }) => void) {
    return Linking.addEventListener('url', async ({ url }) => {
      if (!url.startsWith(SHARE_URL)) return;
      const text = event === 'onShareText' ? consumeText() : null;
      const items = event === 'onShareMedia' ? await consumeFiles() : [];
      if (text || items.length > 0) listener({ text: text ?? '', items });
    });
  },
};

/**
 * Returns the text unchanged. The package's other method would request the site of a link, and fail offline.
 */
function consumeText(): string | null {
  const text = getSharedPayloads().find(isText);
  if (!text) return null;
  clearSharedPayloads();
  return text.value;
}

const isText = ({ shareType }: SharePayload) => shareType === 'text' || shareType === 'url';

async function consumeFiles(): Promise<SharedMediaItem[]> {
  const shares = getSharedPayloads();
  if (shares.length === 0 || shares.some(isText)) return [];
  const items: SharedMediaItem[] = [];
  for (const share of await getResolvedSharedPayloadsAsync()) {
    const item = isFromOtherApp(share) && (await storeCopy(share));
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
const isFromOtherApp = ({ value }: ResolvedSharePayload) => isContentOfOtherApp(value);

/** Clearing deletes the package's copy, so it is moved. Null for a file that could not be read. */
async function storeCopy(share: ResolvedSharePayload): Promise<SharedMediaItem | null> {
  const copy = share.contentUri?.replace(/^file:\/+/, 'file:///');
  if (!copy || !fileExists(copy)) return null;
  const name = share.originalName || 'file';
  const [extension = ''] = /\.\w{1,8}$/.exec(name) ?? [];
  const uri = cachePath(`shared-${randomUuid()}${extension}`);
  await moveFile(copy, uri);
  return { uri, mimeType: share.mimeType ?? 'application/octet-stream', name };
}
