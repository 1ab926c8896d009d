import { useEffect, useEffectEvent } from 'react';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { prepareAudioPlayer } from '../playback/audio-player-layout';
import { type AttachmentFileState, useAttachmentFile, useDownloadWhenShown } from '../use-attachment-file';
import type { Playback } from './format-audio-time';
import { type NowPlayingInfo, playOrPause } from './play-sound';

/** Downloads sounds as soon as they are shown, whatever the settings for photos and videos. */
export function useSoundFile(attachment: MessageAttachment): AttachmentFileState {
  const file = useAttachmentFile(attachment);
  useDownloadWhenShown(file, true);
  useEffect(prepareAudioPlayer, []);
  return file;
}

type PlaybackState = ReturnType<typeof useAudioPlaybackStore.getState>;

/** Re-renders with the player only for the sound being played. */
export function usePlayback({ attachmentId }: MessageAttachment): Playback & { isCurrent: boolean } {
  const isCurrent = ({ session }: PlaybackState) => session?.attachmentId === attachmentId;
  return {
    isCurrent: useAudioPlaybackStore(isCurrent),
    isPlaying: useAudioPlaybackStore((state) => isCurrent(state) && state.isPlaying),
    position: useAudioPlaybackStore((state) => (isCurrent(state) ? state.currentTime : 0)),
    duration: useAudioPlaybackStore((state) => (isCurrent(state) ? state.duration : 0)),
  };
}

/**
 * Plays voice messages one after another: the next one starts as soon as it can. Returns the handler for
 * taps.
 */
export function usePlaybackToggle(
  attachment: MessageAttachment,
  file: AttachmentFileState,
  label: NowPlayingInfo,
) {
  const { attachmentId } = attachment;
  const { uri, place, hasTransfer } = file;
  const claimedAt = useAudioPlaybackStore(({ playingAttachmentId, autoClaimedAt }) =>
    playingAttachmentId === attachmentId ? autoClaimedAt : null,
  );
  const isGone = place === 'absent' && hasTransfer;
  const take = useEffectEvent((since: number, found: string | null, fetchesAnew: boolean) => {
    const { autoClaimedAt, isAutoClaimExpired, stop, consumeAutoClaim, startSession } =
      useAudioPlaybackStore.getState();
    if (autoClaimedAt !== since) return; // another view of the same message has already started it
    if (isAutoClaimExpired(since)) {
      stop(attachmentId);
    } else if (found) {
      consumeAutoClaim(attachmentId);
      startSession({ ...label, attachmentId, uri: found });
    } else if (fetchesAnew) {
      file.download();
    }
  });
  useEffect(() => {
    if (claimedAt !== null) take(claimedAt, uri, isGone);
  }, [claimedAt, uri, isGone]);
  return () => void playOrPause(attachment, file, label);
}
