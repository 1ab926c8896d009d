import { router, usePathname } from 'expo-router';
import { useStore } from 'zustand';
import { useFeedStore } from '@/store/feed-store';
import { fetchedLater } from '@/ui/fetched-later';
import { openComposers } from './recording';
import { publishVideoNote } from './sends';
import { useWrittenStore } from './written';

const PollCreateSheet = fetchedLater(
  async () => (await import('@/features/cards/poll-create-sheet')).PollCreateSheet,
);
const VideoNoteRecorder = fetchedLater(
  async () => (await import('@/features/media/camera/video-note-recorder')).VideoNoteRecorder,
);

/**
 * Over everything, whichever composer has asked for them: that one may go when the window changes its width, and a poll
 * that was begun outlives the feed.
 */
export function ComposerWindows() {
  const isOnFeed = usePathname() === '/feed';
  const window = useStore(openComposers.store, (state) => state.window);
  const close = openComposers.closeWindow;
  if (window === 'poll') {
    return (
      <PollCreateSheet
        onCreate={(poll, images) => {
          close();
          useWrittenStore.getState().choosePoll({ poll, images });
          if (isOnFeed) return;
          router.navigate('/feed');
          useFeedStore.getState().openPostComposer();
        }}
        onClose={close}
      />
    );
  }
  if (window === 'video-note') {
    return (
      <VideoNoteRecorder
        onRecorded={(video, seconds) => {
          close();
          void publishVideoNote(video, seconds);
        }}
        onCancel={close}
      />
    );
  }
  return null;
}
