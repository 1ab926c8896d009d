import { perAccount, perWorld } from '@/core/account-store';
import { isDecoyMode } from '@/core/this-account';
import { spareFilesThat } from '@/messaging/attachments/cached-files';
import { holdAddress } from '@/platform/held-addresses';
import { lastingAddress } from '@/platform/stored-files';
import { addUnsavedWork } from '@/store/unsaved-work';
import type { StagedAttachment } from './staged';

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

/** Files that wait in a composer, by its place; also while the made-up chats are shown, whose own go with them. */
const ofRealChats = rememberWaiting(perAccount);
const ofMadeUpChats = rememberWaiting(perWorld);
const waitingFiles = () => (isDecoyMode() ? ofMadeUpChats() : ofRealChats());
spareFilesThat(({ name, address }) =>
  [...ofRealChats().values(), ...ofMadeUpChats().values()].some(({ uris }) =>
    uris.some((uri) => uri === address || uri === lastingAddress(name)),
  ),
);

/** These wait in the composer of a chat or of the feed from now on, and no others. Browsers keep their addresses. */
export function keepWaitingFiles(place: string, files: StagedAttachment[]) {
  const former = waitingFiles().get(place);
  const uris = files.map(({ uri }) => uri);
  const letGo = uris.map(holdAddress);
  if (uris.length > 0) letGo.push(addUnsavedWork()); // they would be gone with the page
  waitingFiles().set(place, { uris, letGo });
  if (former) release(former);
}
