import { perAccountAndMode } from '@/core/account-store';
import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentTransferStore, waitForTransfer } from '@/store/attachment-transfer-store';
import { createAudioFocusCheck } from '@/store/audio-focus';
import { getAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';

/** From this position on, skipping back restarts the current song. */
export const RESTART_AFTER_SECONDS = 3;

const FILE_POLL_MS = 400;
const MAX_FILE_POLLS = 225;

type Playback = ReturnType<typeof useAudioPlaybackStore.getState>;

/** Returns a song's title from its tags, or else from its file name. */
export function songTitleOf({
  name,
  audioTitle,
  audioArtist,
}: Pick<MessageAttachment, 'name' | 'audioTitle' | 'audioArtist'>): string {
  if (audioArtist && audioTitle) return `${audioArtist} – ${audioTitle}`;
  return audioTitle || audioArtist || name.replace(/\.[a-z0-9]{1,5}$/i, '') || 'Аудио';
}

export const songCoverOf = ({ audioCover }: MessageAttachment): string | null =>
  audioCover ? `data:image/jpeg;base64,${audioCover}` : null;

const findTrackIndex = (playlist: MessageAttachment[], attachmentId: string | undefined) =>
  playlist.findIndex((entry) => entry.attachmentId === attachmentId);

export function canSkipBack({ currentTime, shuffle, shuffleHistory, playlist, session }: Playback): boolean {
  if (currentTime > RESTART_AFTER_SECONDS) return true;
  return shuffle ? shuffleHistory.length > 1 : findTrackIndex(playlist, session?.attachmentId) > 0;
}

export function canSkipAhead({ shuffle, shufflePlayed, loopMode, playlist, session }: Playback): boolean {
  if (shuffle) return shufflePlayed.length < playlist.length || loopMode === 'all';
  const index = findTrackIndex(playlist, session?.attachmentId);
  return index >= 0 && index < playlist.length - 1;
}

/** Skips to the next or the previous song of the playlist. */
export function skipTrack(direction: 1 | -1) {
  const { session, playlist, currentTime, shuffle, shuffleHistory } = useAudioPlaybackStore.getState();
  if (!session || session.isVoice || playlist.length === 0) return;
  if (direction === -1 && currentTime > RESTART_AFTER_SECONDS) {
    restart();
    return;
  }
  const index = findTrackIndex(playlist, session.attachmentId);
  if (!shuffle && index < 0) return;

  let track: MessageAttachment | undefined;
  if (direction === 1) {
    track = getNextTrack();
  } else if (shuffle) {
    track = playlist[findTrackIndex(playlist, shuffleHistory.at(-2))];
    // The new session then finds the song at the end of the history, and does not add it again.
    if (track) useAudioPlaybackStore.setState({ shuffleHistory: shuffleHistory.slice(0, -1) });
  } else {
    track = playlist[index - 1];
  }
  if (track) void playTrack(track);
  else if (direction === -1) restart();
}

function restart() {
  getAudioController()?.seekTo(0);
  useAudioPlaybackStore.setState({ currentTime: 0 });
}

/** Returns the song after the current one, or undefined at the end of the playlist. */
export function getNextTrack(): MessageAttachment | undefined {
  const { session, playlist, shuffle, loopMode } = useAudioPlaybackStore.getState();
  if (shuffle) return pickShuffleNext();
  const index = findTrackIndex(playlist, session?.attachmentId);
  const nextTrack = index < 0 ? undefined : playlist[index + 1];
  return nextTrack ?? (loopMode === 'all' ? playlist[0] : undefined);
}

/** Returns a random song that has not been played in this round. May start a new round. */
export function pickShuffleNext(): MessageAttachment | undefined {
  const { playlist, session, shufflePlayed, loopMode } = useAudioPlaybackStore.getState();
  let candidates = playlist.filter(({ attachmentId }) => !shufflePlayed.includes(attachmentId));
  if (candidates.length === 0) {
    if (loopMode !== 'all') return undefined;
    useAudioPlaybackStore.setState({ shufflePlayed: session ? [session.attachmentId] : [] });
    const others = playlist.filter(({ attachmentId }) => attachmentId !== session?.attachmentId);
    candidates = others.length > 0 ? others : playlist;
  }
  return candidates[Math.floor(Math.random() * candidates.length)];
}

const startRequests = perAccountAndMode(() => ({
  /** The song requested last: only that one may start. */
  lastRequest: null as symbol | null,
  pendingStart: null as Promise<void> | null,
}));

/** Settles when the song requested last has started, or will not start. Null if there is none to wait for. */
export const getPendingTrackStart = (): Promise<void> | null => startRequests().pendingStart;

/** Plays the song, downloading it first if needed. */
export async function playTrack(attachment: MessageAttachment): Promise<void> {
  const state = startRequests();
  const start = fetchAndPlay(attachment);
  state.pendingStart = start;
  await start.finally(() => {
    if (state.pendingStart === start) state.pendingStart = null;
  });
}

async function fetchAndPlay(attachment: MessageAttachment): Promise<void> {
  const request = Symbol(attachment.attachmentId);
  startRequests().lastRequest = request;
  const { session } = useAudioPlaybackStore.getState();
  // A user who has closed the player or started something else does not want a late song.
  const isFocusFree = createAudioFocusCheck();
  const isStillRequested = () =>
    startRequests().lastRequest === request &&
    useAudioPlaybackStore.getState().session === session &&
    isFocusFree();

  let uri = await getFinalAttachmentPathIfCached(attachment);
  if (!uri && isStillRequested()) downloadFile(attachment);
  const downloadCompleted = uri ? null : waitUntilCompleted(attachment.attachmentId);
  const deadline = Date.now() + MAX_FILE_POLLS * FILE_POLL_MS; // also holds while timers are suspended
  for (let attempt = 0; !uri && attempt < MAX_FILE_POLLS; attempt++) {
    await Promise.race([downloadCompleted, new Promise((resolve) => setTimeout(resolve, FILE_POLL_MS))]);
    if (!isStillRequested() || Date.now() > deadline) return;
    uri = await getFinalAttachmentPathIfCached(attachment);
  }
  if (!uri || !isStillRequested()) return;
  useAudioPlaybackStore.getState().startSession({
    attachmentId: attachment.attachmentId,
    uri,
    title: songTitleOf(attachment),
    subtitle: '',
    artworkUrl: songCoverOf(attachment),
    isVoice: false,
  });
}

/**
 * Resolves once the download has completed, and never if it fails. This starts the next song even while
 * another app is in front: phones then suspend the timers that look for the file, although music continues.
 */
const waitUntilCompleted = (id: string) =>
  new Promise<void>((resolve) => {
    void waitForTransfer(id).then((transfer) => {
      if (transfer?.status === 'completed') resolve();
    });
  });

function downloadFile(attachment: MessageAttachment) {
  const { transfers, startDownload, retryDownload } = useAttachmentTransferStore.getState();
  // Downloaded before, but deleted from the device since.
  if (transfers[attachment.attachmentId]?.status === 'completed') retryDownload(attachment.attachmentId);
  else startDownload({ attachment, conversationId: '' });
}
