import { useState } from 'react';
import { askToLeave, useUnsaved } from '@/ui/unsaved';

export type Leaving = ReturnType<typeof useLeaving>;

/** The ways out of a viewer. An answer that has been begun there is lost only after a yes. */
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
    /** For an answer that has been sent. */
    close: onClose,
    isAnswering,
    setAnswering,
    leave: () => leave(() => {}),
    /** For what is done once the viewer has closed, if it is offered at all. */
    leaveFor: (act: (() => void) | undefined) => act && (() => leave(act)),
  };
}
