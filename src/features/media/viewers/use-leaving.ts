import { useState } from 'react';
import { askToLeave, useUnsaved } from '@/ui/unsaved';

export type Leaving = ReturnType<typeof useLeaving>;

/** Returns the ways to leave a viewer. With an unsent reply, they ask for confirmation. */
export function useLeaving(onClose: () => void) {
  const [isAnswering, setAnswering] = useState(false);
  const leaveAnd = (act: () => void) => {
    onClose();
    act();
  };
  const ask = (act: () => void) => askToLeave(() => leaveAnd(act));
  useUnsaved(isAnswering, ask);
  const leave = isAnswering ? ask : leaveAnd;
  return {
    /** For a reply that has been sent. */
    close: onClose,
    isAnswering,
    setAnswering,
    leave: () => leave(() => {}),
    /** For an action that runs once the viewer has closed, if there is one. */
    leaveFor: (act: (() => void) | undefined) => act && (() => leave(act)),
  };
}
