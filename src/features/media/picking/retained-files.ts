import { perAccount, perAccountAndMode } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import { protectFiles } from '@/messaging/attachments/cached-files';
import { retainUrl } from '@/platform/retained-urls';
import { getPersistentFileUri } from '@/platform/stored-files';
import { addUnsavedWork } from '@/store/unsaved-work';
import type { StagedAttachment } from './staged-files';

interface Waiting {
  uris: string[];
  letGo: (() => void)[];
}

const release = ({ letGo }: Waiting) => {
  for (const end of letGo) end();
};

const rememberWaiting = (remember: typeof perAccount) =>
  remember(
    () => new Map<string, Waiting>(),
    (places) => [...places.values()].forEach(release),
  );

/**
 * Files staged in each composer. Those of the real chats outlast the decoy chats, whose own are released with
 * them.
 */
const ofRealChats = rememberWaiting(perAccount);
const ofMadeUpChats = rememberWaiting(perAccountAndMode);
const waitingFiles = () => (isDecoyMode() ? ofMadeUpChats() : ofRealChats());
protectFiles(({ name, address }) =>
  [...ofRealChats().values(), ...ofMadeUpChats().values()].some(({ uris }) =>
    uris.some((uri) => uri === address || uri === getPersistentFileUri(name)),
  ),
);

/**
 * Replaces the files staged in the composer of a chat or of the feed. In browsers, keeps their URLs valid.
 */
export function retainStagedFiles(place: string, files: StagedAttachment[]) {
  const former = waitingFiles().get(place);
  const uris = files.map(({ uri }) => uri);
  const letGo = uris.map(retainUrl);
  if (uris.length > 0) letGo.push(addUnsavedWork()); // they would be lost with the page
  waitingFiles().set(place, { uris, letGo });
  if (former) release(former);
}
