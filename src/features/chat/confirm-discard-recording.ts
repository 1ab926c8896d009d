import type { ChatView } from './chat-view';

/** Runs an action that unmounts the composer, after asking whether to discard a recording in progress. */
export function confirmDiscardRecording({ store }: ChatView, act: () => void) {
  if (store.getState().isRecording) store.setState({ discardRequest: { onDiscard: act } });
  else act();
}
