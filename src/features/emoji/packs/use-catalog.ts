import { fetchCatalog } from '@/api/stickers-api';
import { useQuery } from '@/ui/use-query';

const TYPING_PAUSE_MS = 350;

/** Searches the public packs. Previous results stay until the next response. */
export const useCatalog = (search: string) =>
  useQuery(search, () => fetchCatalog(search), search ? TYPING_PAUSE_MS : 0);
