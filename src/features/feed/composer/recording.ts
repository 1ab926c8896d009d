import { Keyboard } from 'react-native';
import { perAccountAndMode } from '@/core/account-store';
import { stageVoiceMessage } from '@/features/media/recording/recording-attachments';
import { createVoiceRecording } from '@/features/media/recording/voice-recording';
import type { FeedAudience } from '@/model/types/messages';
import { useFeedStore } from '@/store/feed-store';
import { getCurrentAudience } from './audience';
import { type ComposerWindow, createComposerLifecycle } from './composer-lifecycle';
import { useFeedDraftStore } from './feed-draft-store';
import { publishVoice } from './send-draft';

/** Audience of the voice message being sent, as of when the user sent it. */
let voiceAudience: FeedAudience = { toContacts: false, spaceIds: [] };

/** One recorder for all composers of the feed. */
export const voice = createVoiceRecording(
  (message) => void publishVoice(message, voiceAudience),
  (message) => useFeedDraftStore.getState().stage([stageVoiceMessage(message)]),
);

export const composerLifecycle = createComposerLifecycle({
  closeSheet: () => useFeedStore.getState().hideComposer(),
  endRecording: voice.stageRecording,
});

/** Once called, a change of the account or the decoy mode ends the recording and closes the window. */
const bindToAccount = perAccountAndMode(
  () => ({}),
  () => {
    voice.cancelRecording();
    composerLifecycle.closeWindow();
  },
);

export async function recordVoice(): Promise<void> {
  bindToAccount();
  composerLifecycle.trackRecording();
  const resumeClosing = composerLifecycle.suspendClosing(); // the system may ask for permission
  Keyboard.dismiss();
  await voice.startLocked();
  resumeClosing();
}

export function openWindow(window: ComposerWindow) {
  bindToAccount();
  Keyboard.dismiss();
  composerLifecycle.openWindow(window);
}

export function sendVoice() {
  voiceAudience = getCurrentAudience();
  void voice.stopRecording(/* send */ true);
}
