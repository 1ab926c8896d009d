import { perAccount, perAccountAndMode } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import { protectFiles } from '@/messaging/attachments/cached-files';
import { retainUrl } from '@/platform/retained-urls';
import { getPersistentFileUri } from '@/platform/stored-files';
import { addUnsavedWork } from '@/store/unsaved-work';
import type { StagedAttachment } from './staged-files';

interface StagedFiles {
  uris: string[];
  cleanups: (() => void)[];
}

const release = ({ cleanups }: StagedFiles) => {
  for (const cleanup of cleanups) cleanup();
};

const createStagedFileStore = (createStore: typeof perAccount) =>
  createStore(
    () => new Map<string, StagedFiles>(),
    (stagedFiles) => [...stagedFiles.values()].forEach(release),
  );

/**
 * Files staged in each composer. Those of the real chats are kept while decoy chats are shown. Those of the
 * decoy chats are released when the real ones return.
 */
const realChatFiles = createStagedFileStore(perAccount);
const decoyChatFiles = createStagedFileStore(perAccountAndMode);
const getStagedFiles = () => (isDecoyMode() ? decoyChatFiles() : realChatFiles());
protectFiles((file) =>
  [...realChatFiles().values(), ...decoyChatFiles().values()].some(({ uris }) =>
    uris.some((uri) => uri === file.uri || uri === getPersistentFileUri(file.name)),
  ),
);

/**
 * Protects the files staged in the composer of a chat or of the feed from deletion, and in browsers keeps
 * their URLs valid. Releases the composer's previous files.
 */
export function retainStagedFiles(composerKey: string, files: StagedAttachment[]) {
  const previous = getStagedFiles().get(composerKey);
  const uris = files.map(({ uri }) => uri);
  const cleanups = uris.map(retainUrl);
  if (uris.length > 0) cleanups.push(addUnsavedWork()); // they would be lost with the page
  getStagedFiles().set(composerKey, { uris, cleanups });
  if (previous) release(previous);
}
