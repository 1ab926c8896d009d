import type { ReactElement } from 'react';
import type { ChatView } from '../chat-view';

export interface SheetControls {
  close(): void;
  /** Wraps the handler of the user's choice, so that it also closes the sheet. */
  closeAnd<Chosen extends unknown[]>(
    act: (view: ChatView, ...chosen: Chosen) => unknown,
  ): (...chosen: Chosen) => void;
}

/** Opens a sheet over the chat, in place of any other. */
export function openSheet(view: ChatView, draw: (exits: SheetControls) => ReactElement) {
  const close = () => view.store.setState({ sheet: null });
  const sheet = draw({
    close,
    closeAnd:
      (act) =>
      (...chosen) => {
        close();
        void act(view, ...chosen);
      },
  });
  view.store.setState({ sheet });
}
