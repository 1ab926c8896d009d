import { Redirect, router, useLocalSearchParams } from 'expo-router';
import { isDecoyMode } from '@/core/this-account';
import type { JoinPreview } from '@/store/layout-store';
import { useMoveIntoPane, useWidePaneStore } from '@/ui/wide-layout';
import { JoinGroupView } from './joining/join-group-view';

/**
 * An open group or channel before one belongs to it. Its address holds all that is shown: behind the decoy PIN, where
 * none can be found, the real person has left it.
 */
export const JoinGroupScreen = () => (isDecoyMode() ? <Redirect href="/chats" /> : <JoinGroup />);

function JoinGroup() {
  const preview = useLocalSearchParams() as JoinPreview;
  const moves = useMoveIntoPane(() => {
    if (preview.chatId) useWidePaneStore.getState().openJoinPreview(preview);
    router.dismissTo('/chats');
  });
  return moves ? null : <JoinGroupView preview={preview} />;
}
