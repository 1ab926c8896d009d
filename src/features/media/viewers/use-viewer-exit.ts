import { useState } from 'react';
import { askToLeave, useUnsavedGuard } from '@/ui/unsaved-guard';

export type ViewerExit = ReturnType<typeof useViewerExit>;

/** Returns the ways to leave a viewer. With an unsent reply, they ask for confirmation. */
export function useViewerExit(onClose: () => void) {
  const [hasUnsentReply, setHasUnsentReply] = useState(false);
  const leaveAnd = (act: () => void) => {
    onClose();
    act();
  };
  const ask = (act: () => void) => askToLeave(() => leaveAnd(act));
  useUnsavedGuard(hasUnsentReply, ask);
  const leave = hasUnsentReply ? ask : leaveAnd;
  return {
    /** For a reply that has been sent. */
    close: onClose,
    hasUnsentReply,
    setHasUnsentReply,
    leave: () => leave(() => {}),
    /** For an action that runs once the viewer has closed, if there is one. */
    leaveThen: (act: (() => void) | undefined) => act && (() => leave(act)),
  };
}
