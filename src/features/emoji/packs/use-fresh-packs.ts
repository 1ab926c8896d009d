import { useStickersStore } from '@/store/stickers-store';
import { useAnswer } from '@/ui/use-answer';

/** Another device may have added packs: what is known is shown, and the server is asked each time. */
export const useFreshPacks = () =>
  useAnswer('packs', async () => {
    const { refresh } = useStickersStore.getState();
    if (!(await refresh(true))) throw new Error('the server does not answer');
  });
