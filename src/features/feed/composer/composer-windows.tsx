import { router } from 'expo-router';
import { useStore } from 'zustand';
import { fetchedLater } from '@/ui/fetched-later';
import { openComposers } from './recording';
import { keepVideoNote, publishVideoNote } from './sends';
import { useWrittenStore } from './written';

const PollCreateSheet = fetchedLater(
  async () => (await import('@/features/cards/poll-create-sheet')).PollCreateSheet,
);
const VideoNoteRecorder = fetchedLater(
  async () => (await import('@/features/media/camera/video-note-recorder')).VideoNoteRecorder,
);

/**
 * Windows above everything, whichever composer opened them: that composer may unmount when the window is
 * resized.
 */
export function ComposerWindows() {
  const window = useStore(openComposers.store, (state) => state.window);
  const close = openComposers.closeWindow;
  if (window === 'poll') {
    return (
      <PollCreateSheet
        onCreate={(poll, images) => {
          close();
          useWrittenStore.getState().choosePoll({ poll, images });
          router.navigate('/feed'); // the browser's back button may have left the feed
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
        onKeep={(video, seconds) => {
          close();
          void keepVideoNote(video, seconds);
        }}
        onCancel={close}
      />
    );
  }
  return null;
}
