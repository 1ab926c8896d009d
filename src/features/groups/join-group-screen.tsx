import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import type { JoinPreview } from '@/store/layout-store';
import { useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { JoinGroupView } from './joining/join-group-view';

/** An open group or channel before one belongs to it. Wide windows show it beside the list. */
export function JoinGroupScreen() {
  const preview = useLocalSearchParams() as JoinPreview;
  const router = useRouter();
  const wide = useWideLayout();
  const { chatId } = preview;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each look at the parameters makes a new record of them
  useEffect(() => {
    if (!wide || !chatId) return;
    useWidePaneStore.getState().openJoinPreview(preview);
    router.dismissTo('/chats');
  }, [wide, chatId]);
  return wide ? null : <JoinGroupView preview={preview} />;
}
