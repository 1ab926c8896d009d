import { useMediaToastStore } from './media-toast-store';

/** Shows a short notice at the bottom of the window, in place of the one before. */
export const toast = (text: string): void => useMediaToastStore.getState().show(text);
