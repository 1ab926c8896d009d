import { useEffect, useEffectEvent } from 'react';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { prepareAudioPlayer } from '../playback/audio-player-layout';
import { type AttachmentFileState, useAttachmentFile, useDownloadWhenShown } from '../use-attachment-file';
import type { Playback } from './format-audio-time';
import { type NowPlayingInfo, playOrPause } from './play-or-pause';

/** Downloads the audio as soon as it is shown, whatever the settings for photos and videos. */
export function useAudioFile(attachment: MessageAttachment): AttachmentFileState {
  const file = useAttachmentFile(attachment);
  useDownloadWhenShown(file, /* allowed */ true);
  useEffect(prepareAudioPlayer, []);
  return file;
}

type PlaybackState = ReturnType<typeof useAudioPlaybackStore.getState>;

/** Returns the player's state if it plays this attachment. Otherwise, the player causes no re-renders. */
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
 * Returns the tap handler of an audio attachment. Also starts a voice message automatically when the one
 * before it has ended, once its file is on the device.
 */
export function usePlaybackToggle(
  attachment: MessageAttachment,
  file: AttachmentFileState,
  nowPlaying: NowPlayingInfo,
) {
  const { attachmentId } = attachment;
  const { uri, status, hasTransfer } = file;
  /** When the previous voice message ended and this one became the next to play; otherwise null. */
  const claimedAt = useAudioPlaybackStore(({ playingAttachmentId, autoClaimedAt }) =>
    playingAttachmentId === attachmentId ? autoClaimedAt : null,
  );
  // `useAudioFile` downloads a missing file only if it was never downloaded before.
  const needsDownload = status === 'missing' && hasTransfer;
  const playClaimed = useEffectEvent((claimTime: number, fileUri: string | null, shouldDownload: boolean) => {
    const { autoClaimedAt, isAutoClaimExpired, stop, consumeAutoClaim, startSession } =
      useAudioPlaybackStore.getState();
    if (autoClaimedAt !== claimTime) return; // another view of the same message has already started it
    if (isAutoClaimExpired(claimTime)) {
      stop(attachmentId);
    } else if (fileUri) {
      consumeAutoClaim(attachmentId);
      startSession({ ...nowPlaying, attachmentId, uri: fileUri });
    } else if (shouldDownload) {
      file.download();
    }
  });
  useEffect(() => {
    if (claimedAt !== null) playClaimed(claimedAt, uri, needsDownload);
  }, [claimedAt, uri, needsDownload]);
  return () => void playOrPause(attachment, file, nowPlaying);
}
