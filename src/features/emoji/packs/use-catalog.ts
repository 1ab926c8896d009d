import { fetchCatalog } from '@/api/stickers-api';
import { useAnswer } from '@/ui/use-answer';

const TYPING_PAUSE_MS = 350;

/** Searches the public packs. Previous results stay until the next response. */
export const useCatalog = (search: string) =>
  useAnswer(search, () => fetchCatalog(search), search ? TYPING_PAUSE_MS : 0);
