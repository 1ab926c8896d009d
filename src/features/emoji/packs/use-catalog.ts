import { fetchCatalog } from '@/api/stickers-api';
import { useQuery } from '@/ui/use-query';

const DEBOUNCE_MS = 350;

/** Searches the public packs. Previous results stay until the next response. */
export const useCatalog = (search: string) =>
  useQuery(search, () => fetchCatalog(search), search ? DEBOUNCE_MS : 0);
