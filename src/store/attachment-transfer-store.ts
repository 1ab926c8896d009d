import type { StateCreator } from 'zustand';
import { createAccountStore } from '@/core/account-store';
import { standsInFor } from '@/core/not-built';
import type { MessageAttachment } from '@/model/contents/attachments';
import { apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';

export type TransferStatus = 'in_progress' | 'completed' | 'failed' | 'paused' | 'cancelled';

export interface AttachmentTransfer {
  id: string;
  direction: 'upload' | 'download';
  status: TransferStatus;
  conversationId: string;
  attachmentId: string | null;
  /** The file's own key. */
  keyB64: string | null;
  name: string;
  mime: string;
  kind: 'image' | 'video' | 'video_note' | 'audio' | 'file';
  width: number | null;
  height: number | null;
  /** The stored, encrypted size. */
  totalBytes: number | null;
  completedBytes: number;
  plainSize: number | null;
  errorMessage: string | null;
}

export interface UploadRequest {
  transferId: string;
  conversationId: string;
  localUri: string;
  name: string;
  mime: string;
  kind: AttachmentTransfer['kind'];
  width: number | null;
  height: number | null;
  compressVideo: boolean;
}

interface AttachmentTransferState {
  transfers: Record<string, AttachmentTransfer>;
  /** Videos that are being compressed before their upload. */
  prepare: Record<string, { stage: 'compressing'; progress: number }>;
  startUpload(request: UploadRequest): Promise<void>;
  retryUpload(transferId: string): Promise<void>;
  startDownload(request: { attachment: MessageAttachment; conversationId: string }): void;
  retryDownload(attachmentId: string): void;
  cancelTransfer(transferId: string): void;
  dismissTransfer(transferId: string): Promise<void>;
}

standsInFor('files');
const UPLOADS_UNAVAILABLE = 'Отправка файлов пока недоступна';

const initialize: StateCreator<AttachmentTransferState> = (set, get) => ({
  transfers: {},
  prepare: {},
  startDownload() {},
  retryDownload() {},
  async startUpload({ transferId, compressVideo: _, localUri: __, ...file }) {
    const transfer: AttachmentTransfer = {
      ...file,
      id: transferId,
      direction: 'upload',
      status: 'in_progress',
      attachmentId: null,
      keyB64: null,
      totalBytes: null,
      completedBytes: 0,
      plainSize: null,
      errorMessage: null,
    };
    set((state) => ({ transfers: { ...state.transfers, [transferId]: transfer } }));
    await get().retryUpload(transferId);
  },
  async retryUpload(transferId) {
    const transfer = get().transfers[transferId];
    if (!transfer) return;
    const failed: AttachmentTransfer = { ...transfer, status: 'failed', errorMessage: UPLOADS_UNAVAILABLE };
    set((state) => ({
      transfers: { ...state.transfers, [transferId]: { ...transfer, status: 'in_progress' } },
    }));
    set((state) => ({ transfers: { ...state.transfers, [transferId]: failed } }));
  },
  cancelTransfer(transferId) {
    const transfer = get().transfers[transferId];
    if (transfer?.status !== 'in_progress') return;
    set((state) => ({
      transfers: { ...state.transfers, [transferId]: { ...transfer, status: 'cancelled' } },
    }));
  },
  async dismissTransfer(transferId) {
    if (!get().transfers[transferId]) return;
    const { [transferId]: _, ...transfers } = get().transfers;
    set({ transfers });
  },
});

/** Every upload ends at once as failed and says so in its message. */
export const useAttachmentTransferStore = createAccountStore(initialize, { keep: ['transfers'] });

export const startUpload = (request: UploadRequest) =>
  useAttachmentTransferStore.getState().startUpload(request);
export const retryUpload = (transferId: string) =>
  useAttachmentTransferStore.getState().retryUpload(transferId);
export const cancelTransfer = (transferId: string) =>
  useAttachmentTransferStore.getState().cancelTransfer(transferId);
export const dismissTransfer = (transferId: string) =>
  useAttachmentTransferStore.getState().dismissTransfer(transferId);

export async function deleteStoredAttachment(attachmentId: string): Promise<void> {
  await apiClient.delete(apiPath`/attachments/${attachmentId}`, { auth: true });
}
