import { useEffect } from 'react';
import { LayoutAnimation } from 'react-native';
import type { MessageAttachment } from '@/model/contents/attachments';
import { type TranscriptionEntry, useTranscriptionStore } from '@/store/transcription-store';

const fadeMs = (letters: number) => Math.min(1400, Math.round(220 + 1.2 * letters));

const fadeNextLayout = (entry?: TranscriptionEntry) =>
  LayoutAnimation.configureNext(
    LayoutAnimation.create(fadeMs(entry?.text?.length ?? 0), 'easeInEaseOut', 'opacity'),
  );

/** Returns the transcript of a voice message, and a function that opens and closes it. */
export function useTranscript({ attachmentId, keyB64 }: MessageAttachment) {
  const entry = useTranscriptionStore(({ byAttachmentId }) => byAttachmentId[attachmentId]);
  const isOpen = useTranscriptionStore(({ open }) => open[attachmentId] ?? false);
  const isReady = useTranscriptionStore(({ serverDone }) => serverDone[attachmentId] ?? false);
  const isPending = entry?.status === 'pending';
  const isShown = isOpen && entry !== undefined && !isPending;

  useEffect(() => {
    useTranscriptionStore.getState().peek(attachmentId);
    return useTranscriptionStore.subscribe(({ byAttachmentId: now }, { byAttachmentId: before }) => {
      const answer = now[attachmentId];
      if (answer && answer !== before[attachmentId] && answer.status !== 'pending') fadeNextLayout(answer);
    });
  }, [attachmentId]);

  const toggle = () => {
    const { setOpen, request } = useTranscriptionStore.getState();
    fadeNextLayout(entry);
    setOpen(attachmentId, !isShown);
    if (!isShown && entry?.status !== 'done') void request(attachmentId, keyB64);
  };
  return {
    isPending,
    isReady: isReady || entry?.status === 'done',
    /** Null while closed. */
    text: isShown ? (entry.text ?? 'Речь не распознана, попробуйте ещё.') : null,
    toggle,
  };
}
