import type { LocalCallRecord } from '@/model/types/calls';

type Listener = (call: LocalCallRecord) => void;

let listener: Listener = () => {};

/** Whoever registers takes the place of the former listener. */
export function setFinishedCallListener(next: Listener) {
  listener = next;
}

export const tellFinishedCall = (call: LocalCallRecord) => listener(call);
