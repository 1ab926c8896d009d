import { useEffect, useState } from 'react';
import { type SharedValue, useSharedValue } from 'react-native-reanimated';
import { useStore } from 'zustand';
import { stageVoiceMessage } from '@/features/media/recording/recording-attachments';
import { createVoiceRecording, type VoiceRecording } from '@/features/media/recording/voice-recording';
import { useChatView } from '../chat-view';
import { handleSendVoice } from '../sends/send-media';

export interface VoiceRecorder extends VoiceRecording {
  /** How far the finger has moved: 0 or less, down to -CANCEL_DISTANCE (left) and -LOCK_DISTANCE (up). */
  slide: { left: SharedValue<number>; up: SharedValue<number> };
}

export const CANCEL_DISTANCE = 70;
export const LOCK_DISTANCE = 90;

/** Returns the composer's voice recording. If the composer unmounts, the recording becomes a file to send. */
export function useVoiceRecorder(): VoiceRecorder {
  const view = useChatView();
  const [recording] = useState(() =>
    createVoiceRecording(
      (message) => void handleSendVoice(view, message),
      (message) => view.store.setState(({ staged }) => ({ staged: [...staged, stageVoiceMessage(message)] })),
    ),
  );
  const left = useSharedValue(0);
  const up = useSharedValue(0);
  useEffect(() => {
    const unsubscribeRecording = recording.store.subscribe(({ isRecording }) => {
      if (view.store.getState().isRecording === isRecording) return;
      view.store.setState(isRecording ? { isRecording } : { isRecording, discardRequest: null });
    });
    // Users who let go of the microphone to answer whether to discard the recording must not send it.
    const unsubscribeView = view.store.subscribe(({ discardRequest }) => {
      if (discardRequest) recording.finishHold({ cancelled: false, locked: true });
    });
    return () => {
      recording.stageRecording();
      unsubscribeRecording();
      unsubscribeView();
    };
  }, [recording, view]);
  return { ...recording, slide: { left, up } };
}

export const useIsRecording = ({ store }: VoiceRecording) => useStore(store, (state) => state.isRecording);
export const useIsRecordingLocked = ({ store }: VoiceRecording) => useStore(store, (state) => state.isLocked);
