import { Keyboard } from 'react-native';
import { perWorld } from '@/core/account-store';
import { stagedVoice } from '@/features/media/recording/outgoing-recordings';
import { createVoiceRecording } from '@/features/media/recording/voice-recording';
import type { FeedAudience } from '@/model/types/messages';
import { useFeedStore } from '@/store/feed-store';
import { presentAudience } from './audience';
import { type ComposerWindow, createOpenComposers } from './open-composers';
import { publishVoice } from './sends';
import { useWrittenStore } from './written';

/** Audience of the voice message being sent, as of when the user sent it. */
let voiceAudience: FeedAudience = { toContacts: false, spaceIds: [] };

/** One recorder for all composers of the feed. */
export const voice = createVoiceRecording(
  (message) => void publishVoice(message, voiceAudience),
  (message) => useWrittenStore.getState().stage([stagedVoice(message)]),
);

export const openComposers = createOpenComposers({
  closeSheet: () => useFeedStore.getState().hideComposer(),
  dropRecording: voice.keepRecording,
});

/** Recordings and windows end with the account and its world. */
const beginInWorld = perWorld(
  () => ({}),
  () => {
    voice.cancelRecording();
    openComposers.closeWindow();
  },
);

export async function recordVoice(): Promise<void> {
  beginInWorld();
  openComposers.beginRecording();
  const comeBack = openComposers.goInFront(); // the system may ask for permission
  Keyboard.dismiss();
  await voice.startLocked();
  comeBack();
}

export function openWindow(window: ComposerWindow) {
  beginInWorld();
  Keyboard.dismiss();
  openComposers.openWindow(window);
}

export function sendVoice() {
  voiceAudience = presentAudience();
  void voice.stopRecording(true);
}
