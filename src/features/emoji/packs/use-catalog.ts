import { fetchCatalog } from '@/api/stickers-api';
import { useAnswer } from '@/ui/use-answer';

const TYPING_PAUSE_MS = 350;

/** Public packs for a text. What was found before stays until the next answer. */
export const useCatalog = (search: string) =>
  useAnswer(search, () => fetchCatalog(search), search ? TYPING_PAUSE_MS : 0);
