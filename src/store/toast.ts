import { useMediaToastStore } from './media-toast-store';

/** Shows a short notice at the bottom of the window, replacing the previous one. */
export const toast = (text: string): void => useMediaToastStore.getState().show(text);
