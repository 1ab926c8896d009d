import { isDecoyMode } from '@/core/this-account';
import { prepareAhead } from '@/features/media/picking/prepare';
import { stagePastedFiles } from '@/features/media/picking/sources';
import { type StagedAttachment, withStaged } from '@/features/media/picking/staged';
import type { ChatView, ChatViewState } from '../contract';

/** Returns the files in the composer: those added to an edited message, or those of the next one. */
export const stagedIn = ({ editTarget, staged }: ChatViewState): StagedAttachment[] =>
  editTarget?.staged ?? staged;

/** Whether there are files to send, or left in the message being edited, even without text. */
export const hasFiles = (state: ChatViewState): boolean =>
  stagedIn(state).length + (state.editTarget?.existingAttachments.length ?? 0) > 0;

function change(view: ChatView, by: (staged: StagedAttachment[]) => StagedAttachment[]) {
  view.store.setState(({ editTarget, staged }) =>
    editTarget ? { editTarget: { ...editTarget, staged: by(editTarget.staged) } } : { staged: by(staged) },
  );
}

export function stageFiles(view: ChatView, files: StagedAttachment[]) {
  if (files.length === 0) return;
  const { editTarget } = view.store.getState();
  change(view, (staged) => withStaged(staged, files, editTarget?.existingAttachments));
  prepareAhead(stagedIn(view.store.getState()));
}

export const unstageFile = (view: ChatView, file: StagedAttachment) =>
  change(view, (staged) => staged.filter((other) => other !== file));

/**
 * The notices of a space accept only text, and so do edits in decoy chats, whose sent messages have no files.
 */
export const takesFiles = ({ detail, editTarget }: ChatViewState): boolean =>
  detail?.type !== 'system' && !(editTarget && isDecoyMode());

/** Right now: search and selection mode replace the composer, and not everyone can write in a channel. */
export const takesDroppedFiles = (view: ChatView): boolean =>
  view.composer !== null && takesFiles(view.store.getState());

/** Adds files that were pasted into the composer or dropped on the chat. */
export async function pasteFiles(view: ChatView, files: File[]): Promise<void> {
  if (!takesDroppedFiles(view)) return;
  view.store.setState({ errorLine: null });
  stageFiles(view, await stagePastedFiles(files));
  view.composer?.focus();
}
