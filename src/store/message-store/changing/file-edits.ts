import { getMessageErrorMessage } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { AccountChangedError, createAccountCheck, isDecoyMode } from '@/core/current-account';
import type { MessageAttachment, OutgoingAttachment } from '@/model/contents/attachments';
import { parseAttachmentMessage } from '@/model/message-content';
import type { ConversationContext } from '@/model/types/timeline';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { randomUuid } from '@/platform/random';
import { deleteMessagePlan, listMessagePlans, saveMessagePlan } from '@/storage/message-plans';
import {
  linkTransfersToMessages,
  useAttachmentTransferStore,
  waitForTransfer,
} from '@/store/attachment-transfer-store';
import { failureMessage } from '@/store/failure-message';
import { toast } from '@/store/toast';
import { createDevLogger } from '@/tools/dev-logger';
import { hasUploadResult, startUploads, toMessageAttachment, uploadIdOf } from '../sending/attachments';
import type { ChangeResult } from '../types';
import { editMessage } from './edits';
import { readBeforeChange } from './own-changes';

const log = createDevLogger('message-store');

const NOT_UPLOADED: ChangeResult = { ok: false, error: 'Не удалось загрузить медиа — попробуйте ещё раз' };

/** An edit that adds files. It waits on the device until they are uploaded. */
interface FileEdit {
  context: ConversationContext;
  messageId: string;
  text: string;
  /** Files that the message keeps. */
  attachments: MessageAttachment[];
  files: OutgoingAttachment[];
  /** When the message was last edited before this. */
  editedAt: string | null;
}

/** Edits that this process is handling. */
const accountEdits = perAccount(() => new Set<string>());

/** Changes a message like `editMessage`, as soon as its new files are uploaded. */
export async function editWithFiles(
  context: ConversationContext,
  messageId: string,
  text: string,
  attachments: MessageAttachment[],
  files: OutgoingAttachment[],
): Promise<ChangeResult> {
  const { conversationId } = context;
  const editId = `edit-${randomUuid()}`;
  accountEdits().add(editId);
  // The text does not wait for the files, which are added to whatever the message is by then.
  if (text || attachments.length > 0) void editMessage(context, messageId, text, attachments);
  try {
    const editedAt = await getEditedAt(messageId);
    const edit: FileEdit = { context, messageId, text, attachments, files, editedAt };
    await saveMessagePlan({ planId: editId, kind: 'message_files', conversationId, payload: { ...edit } });
    return await applyFileEdit(editId, edit);
  } catch (error) {
    if (error instanceof AccountChangedError) return { ok: true };
    log('editWithFiles failed', { conversationId, messageId, error });
    return { ok: false, error: failureMessage(error, getMessageErrorMessage(error, 'edit')) };
  }
}

/**
 * Continues edits that were interrupted when the app ended. If a file fails now, the others are still added.
 */
export async function resumeFileEdits(): Promise<void> {
  if (isDecoyMode()) return; // the uploads are hidden
  await useAttachmentTransferStore.getState().hydrate();
  for (const { planId, payload } of await listMessagePlans('message_files')) {
    if (accountEdits().has(planId)) continue;
    applyFileEdit(planId, payload as unknown as FileEdit, { acceptsPartial: true }).then(
      (result) => result.ok || toast(result.error),
      (error) => log('resuming an edit failed, will retry at the next start', { planId, error }),
    );
  }
}

async function applyFileEdit(
  editId: string,
  edit: FileEdit,
  { acceptsPartial = false } = {},
): Promise<ChangeResult> {
  const isSameAccount = createAccountCheck();
  const edits = accountEdits();
  edits.add(editId);
  try {
    return await withCrossTabLock(editId, async () => {
      const isPending = (await listMessagePlans('message_files')).some(({ planId }) => planId === editId);
      if (!isPending) return { ok: true }; // another tab has done it
      return uploadAndAddFiles(editId, edit, { acceptsPartial, isSameAccount });
    });
  } finally {
    edits.delete(editId);
  }
}

async function uploadAndAddFiles(
  editId: string,
  edit: FileEdit,
  { acceptsPartial, isSameAccount }: { acceptsPartial: boolean; isSameAccount(): boolean },
): Promise<ChangeResult> {
  const uploadIds = edit.files.map((_, index) => uploadIdOf(editId, index));
  const { conversationId } = edit.context;
  startUploads(conversationId, edit.files, uploadIds);
  linkTransfersToMessages(uploadIds, [{ messageId: edit.messageId, conversationId }]);
  const uploads = await Promise.all(uploadIds.map(waitForTransfer));
  if (!isSameAccount()) return { ok: true }; // it continues when these chats are displayed again
  const uploadedFiles = uploads.flatMap((upload, index) => {
    if (upload?.status !== 'completed' || !hasUploadResult(upload)) return [];
    const { waveform, durationSeconds } = edit.files[index]!;
    return toMessageAttachment(upload, { waveform, durationSeconds });
  });
  // If the message was deleted in the meantime, missing files are not a failure.
  const lacksFiles = uploadedFiles.length < uploads.length && !(await isDeleted(edit.messageId));
  const hasFailed = lacksFiles && !acceptsPartial;
  const result = hasFailed ? NOT_UPLOADED : await addFiles(edit, uploadedFiles);
  await deleteMessagePlan(editId);
  const { dismissTransfer } = useAttachmentTransferStore.getState();
  await Promise.all(uploadIds.map(dismissTransfer));
  return result.ok && lacksFiles ? NOT_UPLOADED : result;
}

/** Returns whether a message was deleted, be it only from this device. */
async function isDeleted(messageId: string): Promise<boolean> {
  const record = (await readBeforeChange([messageId])).get(messageId)?.record;
  return !record || record.deletedAt !== null;
}

const getEditedAt = async (messageId: string) =>
  (await readBeforeChange([messageId])).get(messageId)?.record?.editedAt ?? null;

/** Adds the files to the message as it is now, even if it was changed in the meantime. */
async function addFiles(edit: FileEdit, uploadedFiles: MessageAttachment[]): Promise<ChangeResult> {
  const { context, messageId, editedAt } = edit;
  let { text, attachments } = edit;
  const { record, view } = (await readBeforeChange([messageId])).get(messageId)!;
  // Without the message, its key is unknown: the edit would not be end-to-end encrypted.
  if (!record || record.deletedAt) return { ok: true };
  if (view && record.editedAt !== editedAt) {
    const current = parseAttachmentMessage(view.renderText);
    text = current.caption ?? '';
    attachments = current.attachments;
  }
  const uploadedIds = uploadedFiles.map(({ attachmentId }) => attachmentId);
  const otherFiles = attachments.filter(({ attachmentId }) => !uploadedIds.includes(attachmentId));
  return editMessage(context, messageId, text, [...otherFiles, ...uploadedFiles]);
}
