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
 * Files staged in each composer. Those of the real chats outlast the decoy chats, whose own are released with
 * them.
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
 * Replaces the files staged in the composer of a chat or of the feed. In browsers, keeps their URLs valid.
 */
export function retainStagedFiles(composerKey: string, files: StagedAttachment[]) {
  const previous = getStagedFiles().get(composerKey);
  const uris = files.map(({ uri }) => uri);
  const cleanups = uris.map(retainUrl);
  if (uris.length > 0) cleanups.push(addUnsavedWork()); // they would be lost with the page
  getStagedFiles().set(composerKey, { uris, cleanups });
  if (previous) release(previous);
}
