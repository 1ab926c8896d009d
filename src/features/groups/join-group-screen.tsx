import { Redirect, router, useLocalSearchParams } from 'expo-router';
import { isDecoyMode } from '@/core/current-account';
import type { JoinPreview } from '@/store/layout-store';
import { usePaneRedirect, useWidePaneStore } from '@/ui/wide-layout';
import { JoinGroupView } from './joining/join-group-view';

/**
 * Preview of an open group or channel before joining. Everything it shows comes from the URL, which behind
 * the decoy PIN can only be left over from the real account.
 */
export const JoinGroupScreen = () => (isDecoyMode() ? <Redirect href="/chats" /> : <JoinGroup />);

function JoinGroup() {
  const preview = useLocalSearchParams() as JoinPreview;
  const isRedirecting = usePaneRedirect(() => {
    if (preview.chatId) useWidePaneStore.getState().openJoinPreview(preview);
    router.dismissTo('/chats');
  });
  return isRedirecting ? null : <JoinGroupView preview={preview} />;
}
