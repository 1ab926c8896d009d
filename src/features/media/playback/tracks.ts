import { perWorld } from '@/core/account-store';
import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentTransferStore, waitForTransfer } from '@/store/attachment-transfer-store';
import { getAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { soundWatch } from '@/store/sounding';

/** So far into a song the way back leads to its own beginning. */
export const RESTART_AFTER_SECONDS = 3;

const FILE_LOOK_MS = 400;
const FILE_LOOKS = 225;

type Playback = ReturnType<typeof useAudioPlaybackStore.getState>;

/** A song by its tags, else by its file's name. */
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

const indexOf = (playlist: MessageAttachment[], attachmentId: string | undefined) =>
  playlist.findIndex((entry) => entry.attachmentId === attachmentId);

/** Whether the buttons for the song before and after are live. */
export function canSkipBack({ currentTime, shuffle, shuffleHistory, playlist, session }: Playback): boolean {
  if (currentTime > RESTART_AFTER_SECONDS) return true;
  return shuffle ? shuffleHistory.length > 1 : indexOf(playlist, session?.attachmentId) > 0;
}

export function canSkipAhead({ shuffle, shufflePlayed, loopMode, playlist, session }: Playback): boolean {
  if (shuffle) return shufflePlayed.length < playlist.length || loopMode === 'all';
  const index = indexOf(playlist, session?.attachmentId);
  return index >= 0 && index < playlist.length - 1;
}

/** To the next song of the playlist, or to the one before. */
export function skipTrack(direction: 1 | -1) {
  const { session, playlist, currentTime, shuffle, shuffleHistory } = useAudioPlaybackStore.getState();
  if (!session || session.isVoice || playlist.length === 0) return;
  if (direction === -1 && currentTime > RESTART_AFTER_SECONDS) {
    restart();
    return;
  }
  const index = indexOf(playlist, session.attachmentId);
  if (!shuffle && index < 0) return;

  let track: MessageAttachment | undefined;
  if (direction === 1) {
    track = followingTrack();
  } else if (shuffle) {
    track = playlist[indexOf(playlist, shuffleHistory.at(-2))];
    // Its session finds it at the end of the history and adds nothing.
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

/** What comes after the song now playing; nothing when the playlist is over. */
export function followingTrack(): MessageAttachment | undefined {
  const { session, playlist, shuffle, loopMode } = useAudioPlaybackStore.getState();
  if (shuffle) return pickShuffleNext();
  const index = indexOf(playlist, session?.attachmentId);
  const next = index < 0 ? undefined : playlist[index + 1];
  return next ?? (loopMode === 'all' ? playlist[0] : undefined);
}

/** By chance, from what this round has not had yet. May begin a new round. */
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

const wishes = perWorld(() => ({
  /** The song that was asked for last: only that one may begin. */
  latest: null as symbol | null,
  coming: null as Promise<void> | null,
}));

/** Ends when the song that was asked for last has begun, or will not; null when there is none to wait for. */
export const comingTrack = (): Promise<void> | null => wishes().coming;

/** Fetches the song when it is not on the device, then plays it. */
export async function playTrack(attachment: MessageAttachment): Promise<void> {
  const state = wishes();
  const coming = fetchAndPlay(attachment);
  state.coming = coming;
  await coming.finally(() => {
    if (state.coming === coming) state.coming = null;
  });
}

async function fetchAndPlay(attachment: MessageAttachment): Promise<void> {
  const wish = Symbol(attachment.attachmentId);
  wishes().latest = wish;
  const { session } = useAudioPlaybackStore.getState();
  // Whoever has closed the player meanwhile, or begun something else, wants no late song.
  const isSilent = soundWatch();
  const isWanted = () =>
    wishes().latest === wish && useAudioPlaybackStore.getState().session === session && isSilent();

  let uri = await getFinalAttachmentPathIfCached(attachment);
  if (!uri && isWanted()) fetchFile(attachment);
  const coming = uri ? null : untilCompleted(attachment.attachmentId);
  const latest = Date.now() + FILE_LOOKS * FILE_LOOK_MS; // also while timers stand still
  for (let look = 0; !uri && look < FILE_LOOKS; look++) {
    await Promise.race([coming, new Promise((resolve) => setTimeout(resolve, FILE_LOOK_MS))]);
    if (!isWanted() || Date.now() > latest) return;
    uri = await getFinalAttachmentPathIfCached(attachment);
  }
  if (!uri || !isWanted()) return;
  useAudioPlaybackStore.getState().startSession({
    attachmentId: attachment.attachmentId,
    uri,
    title: songTitleOf(attachment),
    subtitle: '',
    artworkUrl: songCoverOf(attachment),
    isVoice: false,
  });
}

/** A phone's timers stand still while another app is in front, and music goes on. */
const untilCompleted = (id: string) =>
  new Promise<void>((resolve) => {
    void waitForTransfer(id).then((transfer) => transfer?.status === 'completed' && resolve());
  });

function fetchFile(attachment: MessageAttachment) {
  const { transfers, startDownload, retryDownload } = useAttachmentTransferStore.getState();
  // Fetched once, and gone from the device since.
  if (transfers[attachment.attachmentId]?.status === 'completed') retryDownload(attachment.attachmentId);
  else startDownload({ attachment, conversationId: '' });
}
