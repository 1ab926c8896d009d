import { createAccountStore, perAccount } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import {
  type AttachmentTransfer,
  listActiveAttachmentTransfers,
  readAttachmentTransfer,
  upsertAttachmentTransfer,
} from '@/storage/attachment-transfers';

/** Compression of a video before it is sent. */
export interface Preparation {
  stage: 'compressing';
  /** From 0 to 1. */
  progress: number;
}

export interface TransferState {
  transfers: Readonly<Record<string, AttachmentTransfer>>;
  /** By upload ID. */
  prepare: Readonly<Record<string, Preparation>>;
}

/** The actual transfers. They continue, unseen, while the decoy chats are displayed. */
const accountState = perAccount(() => ({
  current: { transfers: {}, prepare: {} } as TransferState,
  hydration: null as Promise<void> | null,
  /** Transfers that were not started here; other tabs may have them, too. */
  restoredIds: new Set<string>(),
}));

/** Uploads and downloads as the screens see them. */
export const transferState = createAccountStore<TransferState>(
  (_set, get) => ({
    ...get(), // keeps the actions that `index.ts` adds
    transfers: {},
    prepare: {},
  }),
  { load: () => hydrate() },
);

function applyChange(change: Partial<TransferState>) {
  const state = accountState();
  state.current = { ...state.current, ...change };
  if (!isDecoyMode()) transferState.setState(change);
}

export const transferOf = (id: string): AttachmentTransfer | undefined =>
  accountState().current.transfers[id];

export const allTransfers = (): AttachmentTransfer[] => Object.values(accountState().current.transfers);

/** Resolves once it is stored. Never rejects, because memory is authoritative while the app runs. */
export function putTransfer(transfer: AttachmentTransfer): Promise<void> {
  applyChange({ transfers: { ...accountState().current.transfers, [transfer.id]: transfer } });
  return upsertAttachmentTransfer(transfer).catch(() => {});
}

/** Like `putTransfer`, but does nothing for a dismissed transfer. */
export function updateTransfer(id: string, changes: Partial<AttachmentTransfer>): Promise<void> {
  const transfer = transferOf(id);
  if (!transfer) return Promise.resolve();
  return putTransfer({ ...transfer, ...changes, updatedAt: new Date().toISOString() });
}

/** Rereads a transfer that another tab may have continued or finished. */
export async function reloadTransfer(id: string): Promise<void> {
  const state = accountState();
  const current = transferOf(id);
  if (!current || !state.restoredIds.has(id)) return;
  const stored = await readAttachmentTransfer(id);
  if (accountState() !== state) return;
  if (!stored) removeTransfer(id);
  else if (stored.updatedAt > current.updatedAt)
    applyChange({ transfers: { ...state.current.transfers, [id]: stored } });
}

export function removeTransfer(id: string) {
  const { [id]: _removed, ...transfers } = accountState().current.transfers;
  applyChange({ transfers });
}

/**
 * Resolves with the transfer as soon as `isMatch` accepts it. A dismissed transfer is passed as undefined.
 */
export function waitUntilTransfer(
  id: string,
  isMatch: (transfer: AttachmentTransfer | undefined) => boolean,
): Promise<AttachmentTransfer | undefined> {
  return new Promise((resolve) => {
    const resolveIfMatching = () => {
      const transfer = transferOf(id);
      if (!isMatch(transfer)) return false;
      resolve(transfer);
      return true;
    };
    if (resolveIfMatching()) return;
    const unsubscribe = transferState.subscribe(() => {
      if (resolveIfMatching()) unsubscribe();
    });
  });
}

export function showCompressionProgress(id: string, preparation: Preparation | null) {
  const { [id]: _previous, ...others } = accountState().current.prepare;
  applyChange({ prepare: preparation ? { ...others, [id]: preparation } : others });
}

let resumeUploads: (uploads: AttachmentTransfer[]) => void = () => {};

/** Registers the listener that resumes uploads interrupted when the app closed. */
export function onInterruptedUploads(listener: typeof resumeUploads) {
  resumeUploads = listener;
}

/**
 * Restores the transfers left by the last run of the app; with `force`, also those left by tabs closed since.
 * Downloads stay paused until the user wants to see them.
 */
export async function hydrate({ force = false } = {}): Promise<void> {
  const state = accountState();
  if (force) {
    await state.hydration;
    state.hydration = null;
  }
  state.hydration ??= listActiveAttachmentTransfers().then((stored) => {
    if (accountState() !== state) return;
    const restored = stored.map((transfer) =>
      transfer.direction === 'download' && transfer.status === 'in_progress'
        ? { ...transfer, status: 'paused' as const }
        : transfer,
    );
    const restoredById = Object.fromEntries(restored.map((transfer) => [transfer.id, transfer]));
    const startedMeanwhile = state.current.transfers; // newer than what is stored
    for (const { id } of stored) if (!startedMeanwhile[id]) state.restoredIds.add(id);
    applyChange({ transfers: { ...restoredById, ...startedMeanwhile } });
    const isInterruptedUpload = ({ id, direction, status }: AttachmentTransfer) =>
      direction === 'upload' && status === 'in_progress' && !startedMeanwhile[id];
    resumeUploads(restored.filter(isInterruptedUpload));
  });
  await state.hydration.catch((error) => {
    state.hydration = null; // the next caller tries again
    throw error;
  });
  if (!isDecoyMode() && accountState() === state) transferState.setState(state.current);
}
