import { Keyboard } from 'react-native';
import { perWorld } from '@/core/account-store';
import { createVoiceRecording } from '@/features/media/recording/voice-recording';
import type { FeedAudience } from '@/model/types/messages';
import { useFeedStore } from '@/store/feed-store';
import { presentAudience } from './audience';
import { createOpenComposers } from './open-composers';
import { publishVoice } from './sends';

/** Of a voice that is being sent: whom it was meant for when that was decided. */
let voiceAudience: FeedAudience = { toContacts: false, spaceIds: [] };

/** One microphone for all composers of the feed. */
export const voice = createVoiceRecording((message) => void publishVoice(message, voiceAudience));

export const openComposers = createOpenComposers({
  closeSheet: () => useFeedStore.getState().hideComposer(),
  dropRecording: voice.cancelRecording,
});

const worldRecording = perWorld(
  () => ({}),
  () => {
    voice.cancelRecording();
    openComposers.closeWindow();
  },
);

export async function recordVoice(): Promise<void> {
  worldRecording();
  openComposers.beginRecording();
  const comeBack = openComposers.goInFront(); // the system may ask for permission
  Keyboard.dismiss();
  await voice.startLocked();
  comeBack();
}

export function recordVideoNote() {
  worldRecording();
  Keyboard.dismiss();
  openComposers.openWindow('video-note');
}

export function sendVoice() {
  voiceAudience = presentAudience();
  void voice.stopRecording(true);
}
