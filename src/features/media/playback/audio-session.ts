import { stopStreaming } from '@/messaging/attachments/streaming';
import { createMainPlayer } from '@/platform/audio-player';
import type { AudioPlayer, AudioPlayerStatus, LockScreenTexts } from '@/platform/audio-player-types';
import { retainUrl } from '@/platform/retained-urls';
import { onAudioFocusLost, useVideoNotePlaybackStore } from '@/store/audio-focus';
import {
  type AudioPlaybackSession,
  isAtEnd,
  registerAudioController,
  useAudioPlaybackStore,
} from '@/store/audio-playback-store';
import { onMessagesRemoved } from '@/store/removed-messages';
import { toast } from '@/store/toast';
import { combineCleanups } from '@/tools/listeners';
import { artworkFileUri } from './artwork';
import { removeDeletedSongs } from './deleted-songs';
import { songRefOf } from './song-refs';
import { getNextTrack, getPendingTrackStart, playTrack, skipTrack } from './tracks';

/** Slightly longer than the next voice message of a chat may take to start on its own. */
const UNCLAIMED_MS = 31_000;

const playback = () => useAudioPlaybackStore.getState();

const takePlace = ({ attachmentId }: AudioPlaybackSession) =>
  useVideoNotePlaybackStore.getState().play(attachmentId);

/** A voice message stops when its message is deleted. A song plays to its end. */
function endWithMessage({ attachmentId, isVoice }: AudioPlaybackSession): () => void {
  const message = isVoice && songRefOf(attachmentId);
  if (!message) return () => {};
  return onMessagesRemoved(
    message.conversationId,
    () => [message.messageId],
    () => playback().dismiss(),
  );
}

const isSong = (session: AudioPlaybackSession | null) => session !== null && !session.isVoice;

/** Plays the store's session, one song or voice message at a time, until the returned function is called. */
export function startSessionPlayback(): () => void {
  let session: AudioPlaybackSession | null = null;
  /**
   * Reused from song to song, and from voice message to voice message: phones do not let a new player start
   * while the screen is off.
   */
  let player: AudioPlayer | null = null;
  let lockScreenTexts: LockScreenTexts;
  let hasTrackKeys: boolean | null = null;
  let hasEnded = false;
  /** Nothing has played since an unplayable song. */
  let wasBroken = false;
  let letGo: (() => void) | undefined;
  let stopListening: (() => void) | undefined;
  let unclaimed: ReturnType<typeof setTimeout> | undefined;

  function change(next: AudioPlaybackSession | null) {
    const staysOpen = session?.isVoice === next?.isVoice;
    if (session) stopStreaming(session.attachmentId); // it may have been streaming
    stopListening?.();
    letGo?.(); // until now, the player could still seek in the file
    letGo = next ? retainUrl(next.uri) : undefined;
    session = next;
    hasEnded = false;
    clearTimeout(unclaimed);
    registerAudioController(null);
    if (!staysOpen) {
      player?.release();
      player = null;
      hasTrackKeys = null;
    }
    if (next) begin(next);
    removeDeletedSongs();
  }

  function begin(next: AudioPlaybackSession) {
    takePlace(next);
    stopListening = combineCleanups(onAudioFocusLost(next.attachmentId, fallSilent), endWithMessage(next));
    if (player) player.replace(next.uri);
    else player = createMainPlayer(next.uri, { onStatus, onSkip: skipTrack });
    const sound = player;
    const { rate, loopMode } = playback();
    const whilePlaying = (command: () => void) => {
      if (session === next) command();
    };
    registerAudioController({
      toggle: () => whilePlaying(() => toggle(sound)),
      seekTo: (seconds) => whilePlaying(() => sound.seekTo(seconds)),
      setLoop: (isOn) => whilePlaying(() => sound.setLoop(isOn)),
      setRate: (chosen) => whilePlaying(() => sound.setRate(chosen)),
    });
    sound.setRate(rate);
    sound.setLoop(!next.isVoice && loopMode === 'one');

    lockScreenTexts = { title: next.title, artist: next.subtitle };
    if (!showTrackKeys()) sound.updateLockScreen(lockScreenTexts);
    void artworkFileUri(next.artworkUrl).then((artworkUrl) => {
      if (!artworkUrl || session !== next) return;
      lockScreenTexts = { ...lockScreenTexts, artworkUrl };
      sound.updateLockScreen(lockScreenTexts);
    });
    sound.play();
  }

  function fallSilent() {
    player?.pause();
    if (playback().autoClaimedAt !== null) playback().dismiss(); // the next voice message must not start either
  }

  /** Shows skip buttons on the lock screen if there are other songs. Returns false if nothing changed. */
  function showTrackKeys(): boolean {
    const isNeeded = isSong(session) && playback().playlist.length > 1;
    if (isNeeded === hasTrackKeys) return false;
    hasTrackKeys = isNeeded;
    player?.showOnLockScreen(lockScreenTexts, isNeeded);
    return true;
  }

  function onStatus(status: AudioPlayerStatus) {
    if (!session) return;
    if (status.hasFailed) {
      if (!hasEnded) fail(session);
      return;
    }
    if (status.currentTime > 0) wasBroken = false;
    if (status.isPlaying) clearTimeout(unclaimed); // the same message is playing again
    // Only when it resumes: a player that was just paused still reports that it is playing.
    if (status.isPlaying && !playback().isPlaying) takePlace(session);
    playback().publishStatus(status);
    const isEnd = status.hasEnded && !hasEnded;
    hasEnded = status.hasEnded;
    if (isEnd) end(session);
  }

  /** Skips one unplayable song. If the next one fails as well, the songs may not be the problem. */
  function fail(broken: AudioPlaybackSession) {
    toast('Не удалось воспроизвести');
    const { playlist, loopMode, dismiss } = playback();
    const goesOn = isSong(broken) && playlist.length > 1 && loopMode !== 'one' && !wasBroken;
    hasEnded = goesOn;
    wasBroken = goesOn;
    if (!goesOn) return dismiss();
    end(broken);
    closeUnlessFollowed(broken);
  }

  /** The user may choose another song while the next one is being downloaded. */
  function closeUnlessFollowed(broken: AudioPlaybackSession) {
    if (session !== broken) return;
    const coming = getPendingTrackStart();
    if (coming) void coming.finally(() => closeUnlessFollowed(broken));
    else playback().dismiss();
  }

  function end(finished: AudioPlaybackSession) {
    const coming = getPendingTrackStart();
    if (coming) {
      // The user has chosen what comes next.
      void coming.finally(() => session === finished && hasEnded && end(finished));
      return;
    }
    const { playlist, loopMode, playNextAfter, dismiss } = playback();
    if (finished.isVoice || playlist.length === 0) {
      playNextAfter(finished.attachmentId);
      if (playback().playingAttachmentId) unclaimed = setTimeout(() => playback().dismiss(), UNCLAIMED_MS);
      else dismiss();
      return;
    }
    const next = loopMode === 'one' ? null : getNextTrack();
    if (next === undefined) dismiss();
    else if (next && next.attachmentId !== finished.attachmentId) void playTrack(next);
    else again();
  }

  function again() {
    player?.seekTo(0);
    player?.play();
  }

  const follow = () => {
    const { session: next } = playback();
    if (next?.attachmentId !== session?.attachmentId) change(next);
    else if (isSong(session)) showTrackKeys();
  };
  const stopFollowing = useAudioPlaybackStore.subscribe(follow);
  follow();
  return () => {
    stopFollowing();
    change(null);
  };
}

function toggle(player: AudioPlayer) {
  const state = playback();
  if (state.isPlaying) {
    player.pause();
    return;
  }
  if (isAtEnd(state)) player.seekTo(0);
  player.play();
}
