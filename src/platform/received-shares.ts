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

/** The package opens the app with it for each share. */
const ADDRESS = 'kestrup://expo-sharing';

/** What other apps share, for builds without the app's own module. The package gives it again until it is cleared. */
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

/** As it is: the package's other way to read it would call on the site of a link, and fail without a network. */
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
  // What was shared meanwhile is still to be taken.
  if (JSON.stringify(getSharedPayloads()) === JSON.stringify(shares)) clearSharedPayloads();
  return items;
}

/** The package reads whatever another app names, also our own data, and its copy would not tell. */
const isForeign = ({ value }: ResolvedSharePayload) =>
  value.startsWith('content://') && !value.startsWith(`content://${applicationId}.`);

/** Clearing deletes the package's copy. Null for a file that could not be read. */
async function keepCopy(share: ResolvedSharePayload): Promise<SharedMediaItem | null> {
  const copy = share.contentUri?.replace(/^file:\/+/, 'file:///');
  if (!copy || !fileExists(copy)) return null;
  const name = share.originalName || 'file';
  const [ending = ''] = /\.\w{1,8}$/.exec(name) ?? [];
  const uri = cachePath(`shared-${randomUuid()}${ending}`);
  await moveFile(copy, uri);
  return { uri, mimeType: share.mimeType ?? 'application/octet-stream', name };
}
