import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { isDecoyMode } from '@/core/this-account';
import type { JoinPreview } from '@/store/layout-store';
import { useWideLayout, useWidePaneStore } from '@/ui/wide-layout';
import { JoinGroupView } from './joining/join-group-view';

/**
 * An open group or channel before one belongs to it. Its address holds all that is shown: behind the decoy PIN, where
 * none can be found, the real person has left it.
 */
export const JoinGroupScreen = () => (isDecoyMode() ? <Redirect href="/chats" /> : <JoinGroup />);

/** Wide windows show it beside the list. */
function JoinGroup() {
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
