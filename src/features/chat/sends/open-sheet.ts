import type { ReactElement } from 'react';
import type { ChatView } from '../chat-view';

export interface SheetControls {
  close(): void;
  /** Wraps the handler of the user's choice, so that it also closes the sheet. */
  closeAnd<Chosen extends unknown[]>(
    handler: (view: ChatView, ...chosen: Chosen) => unknown,
  ): (...chosen: Chosen) => void;
}

/** Opens a sheet over the chat, in place of any other. */
export function openSheet(view: ChatView, render: (controls: SheetControls) => ReactElement) {
  const close = () => view.store.setState({ sheet: null });
  const sheet = render({
    close,
    closeAnd:
      (handler) =>
      (...chosen) => {
        close();
        void handler(view, ...chosen);
      },
  });
  view.store.setState({ sheet });
}
