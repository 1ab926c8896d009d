import { useEffect } from 'react';
import { LayoutAnimation } from 'react-native';
import type { MessageAttachment } from '@/model/contents/attachments';
import { type TranscriptionEntry, useTranscriptionStore } from '@/store/transcription-store';

/** Longer transcripts fade in more slowly. */
const getFadeMs = (textLength: number) => Math.min(1400, Math.round(220 + 1.2 * textLength));

const fadeNextLayout = (entry?: TranscriptionEntry) =>
  LayoutAnimation.configureNext(
    LayoutAnimation.create(getFadeMs(entry?.text?.length ?? 0), 'easeInEaseOut', 'opacity'),
  );

/** Returns the transcript of a voice message, and a function that opens and closes it. */
export function useTranscript({ attachmentId, keyB64 }: MessageAttachment) {
  const entry = useTranscriptionStore(({ byAttachmentId }) => byAttachmentId[attachmentId]);
  const isOpen = useTranscriptionStore(({ open }) => open[attachmentId] ?? false);
  const isReadyOnServer = useTranscriptionStore(({ serverDone }) => serverDone[attachmentId] ?? false);
  const isPending = entry?.status === 'pending';
  const isShown = isOpen && entry !== undefined && !isPending;

  useEffect(() => {
    useTranscriptionStore.getState().peek(attachmentId);
    return useTranscriptionStore.subscribe(({ byAttachmentId: current }, { byAttachmentId: previous }) => {
      const updated = current[attachmentId];
      if (updated && updated !== previous[attachmentId] && updated.status !== 'pending')
        fadeNextLayout(updated);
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
    isReady: isReadyOnServer || entry?.status === 'done',
    /** Null while closed. */
    text: isShown ? (entry.text ?? 'Речь не распознана, попробуйте ещё.') : null,
    toggle,
  };
}
