import { stopStreaming } from '@/messaging/attachments/streaming';
import { createMainPlayer } from '@/platform/audio-player';
import type { AudioPlayer, AudioPlayerStatus, LockScreenMetadata } from '@/platform/audio-player-types';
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

/**
 * The player closes if no other voice message has started by then. Slightly longer than the chat has to start
 * the next one.
 */
const NEXT_MESSAGE_TIMEOUT_MS = 31_000;

const getPlayback = () => useAudioPlaybackStore.getState();

const claimAudioFocus = ({ attachmentId }: AudioPlaybackSession) =>
  useVideoNotePlaybackStore.getState().play(attachmentId);

/** A voice message stops when its message is deleted. A song plays to its end. */
function dismissWhenDeleted({ attachmentId, isVoice }: AudioPlaybackSession): () => void {
  const message = isVoice && songRefOf(attachmentId);
  if (!message) return () => {};
  return onMessagesRemoved(
    message.conversationId,
    () => [message.messageId],
    () => getPlayback().dismiss(),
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
  let lockScreenMetadata: LockScreenMetadata;
  let hasSkipButtons: boolean | null = null;
  let hasEnded = false;
  /** True from skipping an unplayable song until another one plays. */
  let hasSkippedFailed = false;
  let releaseUrl: (() => void) | undefined;
  let stopListening: (() => void) | undefined;
  let nextMessageTimer: ReturnType<typeof setTimeout> | undefined;

  function switchTo(newSession: AudioPlaybackSession | null) {
    const canReusePlayer = session?.isVoice === newSession?.isVoice;
    if (session) stopStreaming(session.attachmentId); // it may have been streaming
    stopListening?.();
    releaseUrl?.(); // not earlier, because the player may still seek in the file
    releaseUrl = newSession ? retainUrl(newSession.uri) : undefined;
    session = newSession;
    hasEnded = false;
    clearTimeout(nextMessageTimer);
    registerAudioController(null);
    if (!canReusePlayer) {
      player?.release();
      player = null;
      hasSkipButtons = null;
    }
    if (newSession) start(newSession);
    removeDeletedSongs();
  }

  function start(newSession: AudioPlaybackSession) {
    claimAudioFocus(newSession);
    stopListening = combineCleanups(
      onAudioFocusLost(newSession.attachmentId, handleFocusLost),
      dismissWhenDeleted(newSession),
    );
    if (player) player.replace(newSession.uri);
    else player = createMainPlayer(newSession.uri, { onStatus, onSkip: skipTrack });
    const currentPlayer = player;
    const { rate, loopMode } = getPlayback();
    const ifCurrent = (command: () => void) => {
      if (session === newSession) command();
    };
    registerAudioController({
      toggle: () => ifCurrent(() => toggle(currentPlayer)),
      seekTo: (seconds) => ifCurrent(() => currentPlayer.seekTo(seconds)),
      setLoop: (isOn) => ifCurrent(() => currentPlayer.setLoop(isOn)),
      setRate: (newRate) => ifCurrent(() => currentPlayer.setRate(newRate)),
    });
    currentPlayer.setRate(rate);
    currentPlayer.setLoop(!newSession.isVoice && loopMode === 'one');

    lockScreenMetadata = { title: newSession.title, artist: newSession.subtitle };
    if (!updateSkipButtons()) currentPlayer.updateLockScreen(lockScreenMetadata);
    void artworkFileUri(newSession.artworkUrl).then((artworkUrl) => {
      if (!artworkUrl || session !== newSession) return;
      lockScreenMetadata = { ...lockScreenMetadata, artworkUrl };
      currentPlayer.updateLockScreen(lockScreenMetadata);
    });
    currentPlayer.play();
  }

  function handleFocusLost() {
    player?.pause();
    // The next voice message must not start either.
    if (getPlayback().autoClaimedAt !== null) getPlayback().dismiss();
  }

  /**
   * Shows or hides the skip buttons of the lock screen, which also updates its texts. Returns false if there
   * was nothing to change.
   */
  function updateSkipButtons(): boolean {
    const needsSkipButtons = isSong(session) && getPlayback().playlist.length > 1;
    if (needsSkipButtons === hasSkipButtons) return false;
    hasSkipButtons = needsSkipButtons;
    player?.showOnLockScreen(lockScreenMetadata, needsSkipButtons);
    return true;
  }

  function onStatus(status: AudioPlayerStatus) {
    if (!session) return;
    if (status.hasFailed) {
      if (!hasEnded) handleFailure(session);
      return;
    }
    if (status.currentTime > 0) hasSkippedFailed = false;
    if (status.isPlaying) clearTimeout(nextMessageTimer); // the same message is playing again
    // Only when it resumes: a player that was just paused still reports that it is playing.
    if (status.isPlaying && !getPlayback().isPlaying) claimAudioFocus(session);
    getPlayback().publishStatus(status);
    const hasJustEnded = status.hasEnded && !hasEnded;
    hasEnded = status.hasEnded;
    if (hasJustEnded) handleEnd(session);
  }

  /** Skips one unplayable song. If the next one fails as well, the songs may not be the problem. */
  function handleFailure(failed: AudioPlaybackSession) {
    toast('Не удалось воспроизвести');
    const { playlist, loopMode, dismiss } = getPlayback();
    const canSkip = isSong(failed) && playlist.length > 1 && loopMode !== 'one' && !hasSkippedFailed;
    hasEnded = canSkip; // so that repeated reports of the failure are ignored
    hasSkippedFailed = canSkip;
    if (!canSkip) return dismiss();
    handleEnd(failed);
    dismissUnlessReplaced(failed);
  }

  /** The user may choose another song while the next one is being downloaded. */
  function dismissUnlessReplaced(failed: AudioPlaybackSession) {
    if (session !== failed) return;
    const pendingStart = getPendingTrackStart();
    if (pendingStart) void pendingStart.finally(() => dismissUnlessReplaced(failed));
    else getPlayback().dismiss();
  }

  function handleEnd(finished: AudioPlaybackSession) {
    const pendingStart = getPendingTrackStart();
    if (pendingStart) {
      // The user has chosen what comes next.
      void pendingStart.finally(() => {
        if (session === finished && hasEnded) handleEnd(finished);
      });
      return;
    }
    const { playlist, loopMode, playNextAfter, dismiss } = getPlayback();
    if (finished.isVoice || playlist.length === 0) {
      playNextAfter(finished.attachmentId);
      const hasNext = getPlayback().playingAttachmentId !== null;
      if (hasNext) nextMessageTimer = setTimeout(() => getPlayback().dismiss(), NEXT_MESSAGE_TIMEOUT_MS);
      else dismiss();
      return;
    }
    if (loopMode === 'one') return restart();
    const nextTrack = getNextTrack();
    if (!nextTrack) dismiss();
    else if (nextTrack.attachmentId === finished.attachmentId) restart();
    else void playTrack(nextTrack);
  }

  function restart() {
    player?.seekTo(0);
    player?.play();
  }

  const syncWithStore = () => {
    const { session: newSession } = getPlayback();
    if (newSession?.attachmentId !== session?.attachmentId) switchTo(newSession);
    else if (isSong(session)) updateSkipButtons();
  };
  const unsubscribe = useAudioPlaybackStore.subscribe(syncWithStore);
  syncWithStore();
  return () => {
    unsubscribe();
    switchTo(null);
  };
}

function toggle(player: AudioPlayer) {
  const state = getPlayback();
  if (state.isPlaying) {
    player.pause();
    return;
  }
  if (isAtEnd(state)) player.seekTo(0);
  player.play();
}
