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

/** Over everything, whichever composer has asked for them: that one may go when the window changes its width. */
export function ComposerWindows() {
  const window = useStore(openComposers.store, (state) => state.window);
  const close = openComposers.closeWindow;
  if (window === 'poll') {
    return (
      <PollCreateSheet
        onCreate={(poll, images) => {
          close();
          useWrittenStore.getState().choosePoll({ poll, images });
          router.navigate('/feed'); // a browser's way back may have left it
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
