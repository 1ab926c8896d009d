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
  shown: { transfers: {}, prepare: {} } as TransferState,
  reading: null as Promise<void> | null,
  /** Transfers that were not started here; other tabs may have them, too. */
  found: new Set<string>(),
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

function show(change: Partial<TransferState>) {
  const state = accountState();
  state.shown = { ...state.shown, ...change };
  if (!isDecoyMode()) transferState.setState(change);
}

export const transferOf = (id: string): AttachmentTransfer | undefined => accountState().shown.transfers[id];

export const allTransfers = (): AttachmentTransfer[] => Object.values(accountState().shown.transfers);

export function putTransfer(transfer: AttachmentTransfer) {
  show({ transfers: { ...accountState().shown.transfers, [transfer.id]: transfer } });
  // Memory is authoritative while the app runs.
  upsertAttachmentTransfer(transfer).catch(() => {});
}

/** Does nothing for a dismissed transfer. */
export function updateTransfer(id: string, changes: Partial<AttachmentTransfer>) {
  const transfer = transferOf(id);
  if (transfer) putTransfer({ ...transfer, ...changes, updatedAt: new Date().toISOString() });
}

/** Rereads a transfer that another tab may have continued or finished. */
export async function reloadTransfer(id: string): Promise<void> {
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

/** Resolves with the transfer as soon as `isIt` accepts it. A dismissed transfer is passed as undefined. */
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

export function showCompressionProgress(id: string, preparation: Preparation | null) {
  const { [id]: _former, ...others } = accountState().shown.prepare;
  show({ prepare: preparation ? { ...others, [id]: preparation } : others });
}

let resume: (uploads: AttachmentTransfer[]) => void = () => {};

/** Registers the listener that resumes uploads interrupted when the app closed. */
export function onInterruptedUploads(listener: typeof resume) {
  resume = listener;
}

/**
 * Restores the transfers left by the last run of the app; with `again`, also those left by tabs closed since.
 * Downloads stay paused until the user wants to see them.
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
    // Transfers started in the meantime are newer.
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
