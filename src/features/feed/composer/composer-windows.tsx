import { router } from 'expo-router';
import { useStore } from 'zustand';
import { lazyComponent } from '@/ui/lazy-component';
import { useFeedDraftStore } from './feed-draft-store';
import { composerLifecycle } from './recording';
import { publishVideoNote, stageVideoNote } from './send-draft';

const PollCreateSheet = lazyComponent(
  async () => (await import('@/features/cards/poll-create-sheet')).PollCreateSheet,
);
const VideoNoteRecorder = lazyComponent(
  async () => (await import('@/features/media/camera/video-note-recorder')).VideoNoteRecorder,
);

/**
 * Windows in front of the whole app. Not part of the composer that opened them, which may unmount when the
 * browser window is resized.
 */
export function ComposerWindows() {
  const window = useStore(composerLifecycle.store, (state) => state.window);
  const close = composerLifecycle.closeWindow;
  if (window === 'poll') {
    return (
      <PollCreateSheet
        onCreate={(poll, images) => {
          close();
          useFeedDraftStore.getState().setPoll({ poll, images });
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
        onInterrupted={(video, seconds) => {
          close();
          void stageVideoNote(video, seconds);
        }}
        onCancel={close}
      />
    );
  }
  return null;
}
