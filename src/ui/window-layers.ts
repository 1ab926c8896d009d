import { createContext } from 'react';

type Leave = () => void;

/** The layers that are open in one window. */
export function createLayers() {
  const open: Leave[] = [];
  return {
    /** Of the topmost one. */
    leave: (): Leave | undefined => open.at(-1),
    add(leave: Leave) {
      open.push(leave);
      return () => void open.splice(open.indexOf(leave), 1);
    },
  };
}
export type WindowLayers = ReturnType<typeof createLayers>;

/** Of the modal window around; null in the window of the app itself. */
export const WindowLayersContext = createContext<WindowLayers | null>(null);

/** Whether the app lock lies over what is drawn here, and over the windows that it opens. */
export const LockedContext = createContext(false);
