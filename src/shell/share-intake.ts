import { router } from 'expo-router';
import { setShareOpener, stashPendingShare } from '@/features/chat-list/sharing/pending-share';
import {
  addShareMediaListener,
  addShareTextListener,
  consumeInitialSharedMedia,
  consumeInitialSharedText,
} from '@/platform/share-intent';
import { systemCamera } from '@/platform/system-camera';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('share-intake');

/** Accepts content shared by other apps, whoever is signed in. */
export function listenForShares(): () => void {
  stashInitialShare().catch((error) => log('reading what started the app failed', { error }));
  const subscriptions = [
    addShareTextListener((text) => stashPendingShare({ text })),
    addShareMediaListener((items) => {
      if (items.length > 0) stashPendingShare({ items });
    }),
  ];
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}

async function stashInitialShare() {
  const text = await consumeInitialSharedText();
  if (text) return stashPendingShare({ text });
  const shared = await consumeInitialSharedMedia();
  if (shared.length > 0) return stashPendingShare({ items: shared });
  const lostFiles = (await systemCamera?.consumeLostFiles()) ?? [];
  const items = lostFiles.map(({ uri, mime, name }) => ({
    uri,
    mimeType: mime ?? 'image/jpeg',
    name: name || 'photo.jpg',
  }));
  if (items.length > 0) stashPendingShare({ items });
}

/** Opens shared content as long as there are screens to open it on. */
export const openSharedContent = () => setShareOpener(() => router.push('/share'));
