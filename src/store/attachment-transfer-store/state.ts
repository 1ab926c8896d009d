import { createAccountStore, perAccount } from '@/core/account-store';
import { isDecoyMode } from '@/core/this-account';
import {
  type AttachmentTransfer,
  listActiveAttachmentTransfers,
  readAttachmentTransfer,
  upsertAttachmentTransfer,
} from '@/storage/attachment-transfers';

/** A video that is made smaller before it is sent. */
export interface Preparation {
  stage: 'compressing';
  /** From 0 to 1. */
  progress: number;
}

export interface TransferState {
  transfers: Readonly<Record<string, AttachmentTransfer>>;
  /** By upload. */
  prepare: Readonly<Record<string, Preparation>>;
}

/** The transfers themselves. They go on while the made-up chats are shown, where nobody sees them. */
const accountState = perAccount(() => ({
  shown: { transfers: {}, prepare: {} } as TransferState,
  reading: null as Promise<void> | null,
  /** Those that were not begun here: other tabs may have them, too. */
  found: new Set<string>(),
}));

/** What screens see of uploads and downloads. */
export const transferState = createAccountStore<TransferState>(
  (_set, get) => ({
    ...get(), // what `index.ts` lets others do with transfers stays
    transfers: {},
    prepare: {},
  }),
  { load: () => hydrate() },
);

function show(change: Partial<TransferState>) {
  const state = accountState();
  state.shown = { ...state.shown, ...change };
  if (!isDecoyMode()) transferState.setState(change);
}

export const transferOf = (id: string): AttachmentTransfer | undefined => accountState().shown.transfers[id];

export const allTransfers = (): AttachmentTransfer[] => Object.values(accountState().shown.transfers);

export function putTransfer(transfer: AttachmentTransfer) {
  show({ transfers: { ...accountState().shown.transfers, [transfer.id]: transfer } });
  // Memory counts for as long as the app runs.
  upsertAttachmentTransfer(transfer).catch(() => {});
}

/** Nothing for a transfer that was dismissed. */
export function updateTransfer(id: string, changes: Partial<AttachmentTransfer>) {
  const transfer = transferOf(id);
  if (transfer) putTransfer({ ...transfer, ...changes, updatedAt: new Date().toISOString() });
}

/** Another tab may have gone on with it, or have done with it. */
export async function renewTransfer(id: string): Promise<void> {
  const state = accountState();
  const known = transferOf(id);
  if (!known || !state.found.has(id)) return;
  const stored = await readAttachmentTransfer(id);
  if (accountState() !== state) return;
  if (!stored) removeTransfer(id);
  else if (stored.updatedAt > known.updatedAt)
    show({ transfers: { ...state.shown.transfers, [id]: stored } });
}

export function removeTransfer(id: string) {
  const { [id]: _gone, ...transfers } = accountState().shown.transfers;
  show({ transfers });
}

/** Resolves with the transfer as soon as `isIt` says so of it, or of nothing once it was dismissed. */
export function waitUntilTransfer(
  id: string,
  isIt: (transfer: AttachmentTransfer | undefined) => boolean,
): Promise<AttachmentTransfer | undefined> {
  return new Promise((resolve) => {
    const look = () => {
      const transfer = transferOf(id);
      if (!isIt(transfer)) return false;
      resolve(transfer);
      return true;
    };
    if (look()) return;
    const stop = transferState.subscribe(() => {
      if (look()) stop();
    });
  });
}

export function showPreparation(id: string, preparation: Preparation | null) {
  const { [id]: _former, ...others } = accountState().shown.prepare;
  show({ prepare: preparation ? { ...others, [id]: preparation } : others });
}

let resume: (uploads: AttachmentTransfer[]) => void = () => {};

/** The runs tell what to do with uploads that the end of the app has cut off. */
export function onUploadsFound(listener: typeof resume) {
  resume = listener;
}

/**
 * Brings back what the last run of the app has left; `again`, what a closed tab has left since. Downloads wait for
 * somebody who wants to see them.
 */
export async function hydrate({ again = false } = {}): Promise<void> {
  const state = accountState();
  if (again) await state.reading;
  if (again) state.reading = null;
  state.reading ??= listActiveAttachmentTransfers().then((stored) => {
    if (accountState() !== state) return;
    const found = stored.map((transfer) =>
      transfer.direction === 'download' && transfer.status === 'in_progress'
        ? { ...transfer, status: 'paused' as const }
        : transfer,
    );
    // What has begun meanwhile is newer.
    const transfers = Object.fromEntries(found.map((transfer) => [transfer.id, transfer]));
    const begun = state.shown.transfers;
    for (const { id } of stored) if (!begun[id]) state.found.add(id);
    show({ transfers: { ...transfers, ...begun } });
    resume(
      found.filter(
        ({ id, direction, status }) => !begun[id] && direction === 'upload' && status === 'in_progress',
      ),
    );
  });
  await state.reading;
  if (!isDecoyMode() && accountState() === state) transferState.setState(state.shown);
}
