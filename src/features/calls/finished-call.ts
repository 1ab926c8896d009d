import type { LocalCallRecord } from '@/model/types/calls';

type Listener = (call: LocalCallRecord) => void;

let listener: Listener = () => {};

/** Replaces the previous listener. */
export function setFinishedCallListener(next: Listener) {
  listener = next;
}

export const notifyCallFinished = (call: LocalCallRecord) => listener(call);
