import type { ChatView } from './contract';

/** What ends the composer would lose the voice message that is being recorded there: it may go on after a question. */
export function unlessRecording({ store }: ChatView, act: () => void) {
  if (store.getState().isRecording) store.setState({ discardRequest: { onDiscard: act } });
  else act();
}
