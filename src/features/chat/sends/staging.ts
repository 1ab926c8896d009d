import { isDecoyMode } from '@/core/current-account';
import { stagePastedFiles } from '@/features/media/picking/pick-files';
import { prepareInAdvance } from '@/features/media/picking/prepare';
import { addStagedFiles, type StagedAttachment } from '@/features/media/picking/staged-files';
import type { ChatView, ChatViewState } from '../chat-view';

/** Returns the files in the composer: those added to an edited message, or those of the next one. */
export const getStagedFiles = ({ editTarget, staged }: ChatViewState): StagedAttachment[] =>
  editTarget?.staged ?? staged;

/** Returns whether the message being written or edited has files, and therefore needs no text. */
export const hasFiles = (state: ChatViewState): boolean =>
  getStagedFiles(state).length + (state.editTarget?.existingAttachments.length ?? 0) > 0;

function updateStagedFiles(view: ChatView, update: (staged: StagedAttachment[]) => StagedAttachment[]) {
  view.store.setState(({ editTarget, staged }) =>
    editTarget
      ? { editTarget: { ...editTarget, staged: update(editTarget.staged) } }
      : { staged: update(staged) },
  );
}

export function stageFiles(view: ChatView, files: StagedAttachment[]) {
  if (files.length === 0) return;
  const { editTarget } = view.store.getState();
  updateStagedFiles(view, (staged) => addStagedFiles(staged, files, editTarget?.existingAttachments));
  prepareInAdvance(getStagedFiles(view.store.getState()));
}

export const unstageFile = (view: ChatView, file: StagedAttachment) =>
  updateStagedFiles(view, (staged) => staged.filter((other) => other !== file));

/**
 * The notices of a space accept only text, and so do edits in decoy chats, whose sent messages have no files.
 */
export const acceptsFiles = ({ detail, editTarget }: ChatViewState): boolean =>
  detail?.type !== 'system' && !(editTarget && isDecoyMode());

/** Returns false without a composer, as during search, in selection mode and for readers of a channel. */
export const acceptsDroppedFiles = (view: ChatView): boolean =>
  view.composer !== null && acceptsFiles(view.store.getState());

/** Adds files that were pasted into the composer or dropped on the chat. */
export async function pasteFiles(view: ChatView, files: File[]): Promise<void> {
  if (!acceptsDroppedFiles(view)) return;
  view.store.setState({ errorLine: null });
  stageFiles(view, await stagePastedFiles(files));
  view.composer?.focus();
}
