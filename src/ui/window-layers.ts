import { createContext } from 'react';

type Leave = () => void;

/** Keeps track of the layers that are open in one window. */
export function createLayers() {
  const open: Leave[] = [];
  return {
    /** Returns the handler of the topmost layer. */
    leave: (): Leave | undefined => open.at(-1),
    add(leave: Leave) {
      open.push(leave);
      return () => void open.splice(open.indexOf(leave), 1);
    },
  };
}
export type WindowLayers = ReturnType<typeof createLayers>;

/** The layers of the surrounding modal window; null in the app's own window. */
export const WindowLayersContext = createContext<WindowLayers | null>(null);

/** Whether the app lock covers the component, and the windows that it opens. */
export const LockedContext = createContext(false);
