import { useStickersStore } from '@/store/stickers-store';
import { useQuery } from '@/ui/use-query';

/** Reloads the user's packs on every mount, because another device may have added some. */
export const useRefreshPacks = () =>
  useQuery('packs', async () => {
    const { refresh } = useStickersStore.getState();
    if (!(await refresh(/* force */ true))) throw new Error('the server does not respond');
  });
