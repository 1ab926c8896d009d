import { create } from 'zustand';

/** Sticker suggestions cover the lower end of the messages, and anything that floats there. */
export const useStickerSuggestionsOpen = create<{ open: boolean }>()(() => ({ open: false }));
