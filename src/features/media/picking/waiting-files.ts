import { perAccount } from '@/core/account-store';
import { spareFilesThat } from '@/messaging/attachments/cached-files';
import { lastingAddress } from '@/platform/stored-files';
import type { StagedAttachment } from './staged';

/** Addresses of files that wait in a composer, by its place; also while the made-up chats are shown. */
const waitingFiles = perAccount(() => new Map<string, string[]>());
spareFilesThat(({ name, address }) =>
  [...waitingFiles().values()].flat().some((uri) => uri === address || uri === lastingAddress(name)),
);

/** These wait in the composer of a chat or of the feed from now on, and no others. */
export function keepWaitingFiles(place: string, files: StagedAttachment[]) {
  waitingFiles().set(
    place,
    files.map(({ uri }) => uri),
  );
}
