import { create } from 'zustand';

/** The suggested stickers lie over the lower end of the messages, and over what floats there. */
export const useStickerSuggestionsOpen = create<{ open: boolean }>()(() => ({ open: false }));
