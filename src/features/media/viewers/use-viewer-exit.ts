import { useState } from 'react';
import { askToLeave, useUnsavedGuard } from '@/ui/unsaved-guard';

export type ViewerExit = ReturnType<typeof useViewerExit>;

/** Returns the ways to leave a viewer. With an unsent reply, they ask for confirmation. */
export function useViewerExit(onClose: () => void) {
  const [hasUnsentReply, setHasUnsentReply] = useState(false);
  const closeAndRun = (action: () => void) => {
    onClose();
    action();
  };
  const confirmAndRun = (action: () => void) => askToLeave(() => closeAndRun(action));
  useUnsavedGuard(hasUnsentReply, confirmAndRun);
  const leave = hasUnsentReply ? confirmAndRun : closeAndRun;
  return {
    /** For a reply that has been sent. */
    close: onClose,
    hasUnsentReply,
    setHasUnsentReply,
    leave: () => leave(() => {}),
    /** For an action that runs once the viewer has closed, if there is one. */
    leaveThen: (action: (() => void) | undefined) => action && (() => leave(action)),
  };
}
