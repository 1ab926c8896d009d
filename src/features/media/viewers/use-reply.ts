import { useEffect, useEffectEvent, useState } from 'react';
import { Keyboard } from 'react-native';
import { useStore } from 'zustand';
import type { MediaViewerActions } from '@/model/types/media';
import { useAutoGrowInput } from '@/ui/auto-grow-input';
import { useBackPress } from '@/ui/back-press';
import { useStableCallback } from '@/ui/use-stable-callback';
import { createVoiceRecording, type VoiceMessage } from '../recording/voice-recording';

const MAX_LINES = 6;

/** Manages the reply written or recorded in a viewer. It is kept while the user browses the images. */
export function useReply(actions: MediaViewerActions, onClose: () => void) {
  const [text, setText] = useState('');
  const [isFocused, setFocused] = useState(false);
  const [isEmojiPanelOpen, setEmojiPanelOpen] = useState(false);
  const field = useAutoGrowInput(text, 1, MAX_LINES);
  const voice = useVoiceReply(actions, onClose);
  const isRecording = useStore(voice.store, (state) => state.isRecording);

  const blurField = useEffectEvent(() => {
    if (isEmojiPanelOpen) return;
    field.ref.current?.blur();
    setFocused(false);
  });
  useEffect(() => {
    const subscription = Keyboard.addListener('keyboardDidHide', () => blurField());
    return () => subscription.remove();
  }, []);
  useBackPress(isEmojiPanelOpen, () => setEmojiPanelOpen(false));

  return {
    text,
    setText,
    addText: (emoji: string) => setText((current) => current + emoji),
    field,
    voice,
    isRecording,
    isEmojiPanelOpen,
    isComposing: isFocused || isEmojiPanelOpen || isRecording,
    /** There is an unsent reply, which would be lost with the viewer. */
    isUnsent: text.trim() !== '' || isRecording,
    handleFocusChange(focused: boolean) {
      setFocused(focused);
      if (focused) setEmojiPanelOpen(false);
    },
    toggleEmojiPanel() {
      setEmojiPanelOpen(!isEmojiPanelOpen);
      if (isEmojiPanelOpen) field.ref.current?.focus();
      else Keyboard.dismiss();
    },
    startRecording() {
      Keyboard.dismiss();
      voice.startLocked();
    },
    sendReply() {
      const message = text.trim();
      if (!message) return;
      if (!actions.onReplyText) {
        onClose();
        actions.onReply?.();
        return;
      }
      actions.onReplyText(message);
      setText('');
      setEmojiPanelOpen(false);
      onClose();
    },
  };
}

export type Reply = ReturnType<typeof useReply>;

/** Replies to the message displayed at the time of sending. The microphone is released with the viewer. */
function useVoiceReply(actions: MediaViewerActions, onClose: () => void) {
  const send = useStableCallback(({ uri, waveform, durationSeconds }: VoiceMessage) => {
    actions.onReplyVoice?.(uri, waveform, durationSeconds);
    onClose();
  });
  const [voice] = useState(() => createVoiceRecording(send));
  useEffect(() => voice.cancelRecording, [voice]);
  return voice;
}
