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
  const leaveAndRun = hasUnsentReply ? confirmAndRun : closeAndRun;
  return {
    /** Closes without confirmation, for a reply that has been sent. */
    close: onClose,
    hasUnsentReply,
    setHasUnsentReply,
    leave: () => leaveAndRun(() => {}),
    /** Returns a handler that leaves the viewer and then runs the action, or undefined without an action. */
    leaveThen: (action: (() => void) | undefined) => action && (() => leaveAndRun(action)),
  };
}
