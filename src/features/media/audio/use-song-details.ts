import { useEffect, useState } from 'react';
import { perAccount } from '@/core/account-store';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { AudioPlayer, AudioPlayerStatus } from '@/platform/audio-player-types';
import { preloadScripts } from '@/platform/outdated-build';
import { readAudioTags } from '../audio-tags';
import type { AudioTags } from '../id3';

const MEASURE_TIMEOUT_MS = 8000;

/** Reads a song's tags from its file, unless the message contains them. */
export function useSongTags(attachment: MessageAttachment, uri: string | null): AudioTags | null {
  const { attachmentId, audioTitle, audioCover } = attachment;
  const [tags, setTags] = useState<AudioTags | null>(null);
  const source = audioTitle && audioCover ? null : uri;
  useEffect(() => {
    if (!source) return;
    let isCancelled = false;
    void readAudioTags(attachmentId, source).then((fileTags) => {
      if (!isCancelled) setTags(fileTags);
    });
    return () => {
      isCancelled = true;
    };
  }, [attachmentId, source]);
  return tags;
}

/** Measured durations in seconds, by attachment id. */
const measuredDurations = perAccount(() => new Map<string, number>());

/** Returns the duration in seconds, or 0 until known. Measures it with a player if the message lacks it. */
export function useSongDuration({ attachmentId, durationSeconds }: MessageAttachment, uri: string | null) {
  const [seconds, setSeconds] = useState(() => durationSeconds || measuredDurations().get(attachmentId) || 0);
  const source = seconds > 0 ? null : uri;
  useEffect(() => {
    if (!source) return;
    let player: AudioPlayer | undefined;
    let isCancelled = false;
    const cancel = () => {
      isCancelled = true;
      player?.release();
    };
    const onStatus = ({ duration }: AudioPlayerStatus) => {
      if (isCancelled || !(duration > 0)) return;
      measuredDurations().set(attachmentId, duration);
      setSeconds(duration); // this also releases the player
    };
    preloadScripts(() => import('@/platform/audio-player')).then(
      ({ createAudioPlayer }) => {
        if (!isCancelled) player = createAudioPlayer(source, { onStatus });
      },
      () => {}, // offline: measured when the song is next displayed
    );
    const timer = setTimeout(cancel, MEASURE_TIMEOUT_MS);
    return () => {
      clearTimeout(timer);
      cancel();
    };
  }, [attachmentId, source]);
  return seconds;
}
