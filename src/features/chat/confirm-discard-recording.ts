import type { ChatView } from './chat-view';

/** Runs an action that unmounts the composer, after asking whether to discard a recording in progress. */
export function confirmDiscardRecording({ store }: ChatView, action: () => void) {
  if (store.getState().isRecording) store.setState({ discardRequest: { onDiscard: action } });
  else action();
}
