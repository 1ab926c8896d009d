import { createContext } from 'react';

type LeaveHandler = () => void;

/** Keeps track of the layers that are open in one window. */
export function createLayers() {
  const handlers: LeaveHandler[] = [];
  return {
    /** Returns the handler of the topmost layer. */
    getTopHandler: (): LeaveHandler | undefined => handlers.at(-1),
    add(onLeave: LeaveHandler) {
      handlers.push(onLeave);
      return () => void handlers.splice(handlers.indexOf(onLeave), 1);
    },
  };
}
export type WindowLayers = ReturnType<typeof createLayers>;

/** The layers of the surrounding modal window; null in the app's own window. */
export const WindowLayersContext = createContext<WindowLayers | null>(null);

/** Whether the app lock covers the component, and the windows that it opens. */
export const LockedContext = createContext(false);
