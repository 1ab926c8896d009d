import { createAccountStore } from '@/core/account-store';
import type { MessageAttachment } from '@/model/contents/attachments';
import { isOver } from '@/tools/is-over';

/** The audio that is playing. Replaced as a whole, never mutated. */
export interface AudioPlaybackSession {
  attachmentId: string;
  /** An address that the player can open directly. */
  uri: string;
  title: string;
  subtitle: string;
  /** A base64 data URL, a web address or a file address. */
  artworkUrl: string | null;
  /** A voice message; otherwise music. */
  isVoice: boolean;
  /** As stated in the message. */
  durationSeconds?: number;
}

/** Controls of the only player. They do nothing once playback has ended. */
export interface AudioController {
  toggle(): void;
  seekTo(seconds: number): void;
  setLoop(isOn: boolean): void;
  setRate(rate: PlaybackRate): void;
}

export type PlaybackRate = 1 | 1.5 | 2;
export type LoopMode = 'off' | 'all' | 'one';

export const PLAYBACK_RATES: readonly PlaybackRate[] = [1, 1.5, 2];
const LOOP_MODES: readonly LoopMode[] = ['off', 'all', 'one'];
const AUTO_CLAIM_TIMEOUT_MS = 30_000;

interface AudioPlaybackState {
  session: AudioPlaybackSession | null;
  isPlaying: boolean;
  /** In seconds, like `duration`, which is 0 until the player knows it. */
  currentTime: number;
  duration: number;
  rate: PlaybackRate;
  /** Applies to music only, like `shuffle`. */
  loopMode: LoopMode;
  shuffle: boolean;
  /** Songs already played in the current shuffle round. */
  shufflePlayed: string[];
  /** Songs in the order they were heard, for going back. */
  shuffleHistory: string[];
  playlist: MessageAttachment[];
  /** Where the playlist comes from: a chat ID, or "profile:" and a user ID. */
  playlistSource: string | null;
  playlistTitle: string | null;
  playlistOpen: boolean;
  /** Voice messages and music of the displayed chat, oldest first. */
  order: string[];
  /** The session's attachment, or the next one in `order` while it waits for its bubble to start playing. */
  playingAttachmentId: string | null;
  /** When that wait started, in milliseconds since the epoch. */
  autoClaimedAt: number | null;

  startSession(session: AudioPlaybackSession): void;
  dismiss(): void;
  stop(attachmentId: string): void;
  playNextAfter(attachmentId: string): void;
  consumeAutoClaim(attachmentId: string): void;
  isAutoClaimExpired(claimedAt: number): boolean;
  setOrder(order: string[]): void;
  publishStatus(status: Pick<AudioPlaybackState, 'isPlaying' | 'currentTime' | 'duration'>): void;
  cycleRate(): void;
  cycleLoopMode(): void;
  toggleShuffle(): void;
  setPlaylist(playlist: MessageAttachment[], source?: string | null): void;
  /** Replaces the playlist, unless that would interrupt the one now playing. */
  offerPlaylist(playlist: MessageAttachment[], source: string): void;
  /** Called when the offering screen closes. Its playlist stays while one of its songs plays. */
  releasePlaylist(source: string): void;
  setPlaylistTitle(title: string | null): void;
  setPlaylistOpen(isOpen: boolean): void;
}

const NO_SESSION = {
  session: null,
  isPlaying: false,
  currentTime: 0,
  duration: 0,
  shufflePlayed: [],
  shuffleHistory: [],
  playingAttachmentId: null,
  autoClaimedAt: null,
};
const NO_PLAYLIST = { playlist: [], playlistSource: null, playlistTitle: null, playlistOpen: false };

let controller: AudioController | null = null;

/** Called by the owner of the player, with null when it releases the player. */
export function registerAudioController(next: AudioController | null) {
  controller = next;
}

export const getAudioController = (): AudioController | null => controller;

/** The voice message or song now playing, shared by all screens. Does not own the player. */
export const useAudioPlaybackStore = createAccountStore<AudioPlaybackState>((set, get) => {
  // Playback preferences belong to the device and outlive the account.
  const { rate, loopMode, shuffle } = (get() as AudioPlaybackState | undefined) ?? {
    rate: 1,
    loopMode: 'off',
    shuffle: false,
  };
  return {
    ...NO_SESSION,
    ...NO_PLAYLIST,
    rate,
    loopMode,
    shuffle,
    order: [],

    startSession: (session) =>
      set((state) => ({
        session,
        playingAttachmentId: session.attachmentId,
        autoClaimedAt: null,
        currentTime: 0,
        duration: 0,
        ...(state.shuffle && !session.isVoice ? addToShuffleHistory(state, session.attachmentId) : null),
      })),
    dismiss: () => set((state) => (state.session || state.playingAttachmentId ? NO_SESSION : state)),

    stop: (attachmentId) =>
      set((state) =>
        state.playingAttachmentId === attachmentId
          ? { playingAttachmentId: null, autoClaimedAt: null }
          : state,
      ),
    playNextAfter: (attachmentId) =>
      set((state) => {
        if (state.playingAttachmentId !== attachmentId) return state;
        const index = state.order.indexOf(attachmentId);
        const nextId = index < 0 ? undefined : state.order[index + 1];
        return nextId
          ? { playingAttachmentId: nextId, autoClaimedAt: Date.now() }
          : { playingAttachmentId: null, autoClaimedAt: null };
      }),
    consumeAutoClaim: (attachmentId) =>
      set((state) =>
        state.playingAttachmentId === attachmentId && state.autoClaimedAt !== null
          ? { autoClaimedAt: null }
          : state,
      ),
    isAutoClaimExpired: (claimedAt) => isOver(claimedAt, AUTO_CLAIM_TIMEOUT_MS),
    setOrder: (order) => set((state) => (isSameList(state.order, order) ? state : { order })),

    publishStatus: ({ isPlaying, currentTime, duration: reported }) =>
      set((state) => {
        const duration = getFullDuration(reported, state.session);
        const isUnchanged =
          state.isPlaying === isPlaying && state.currentTime === currentTime && state.duration === duration;
        return isUnchanged ? state : { isPlaying, currentTime, duration };
      }),

    cycleRate() {
      const rate = getNext(PLAYBACK_RATES, get().rate);
      set({ rate });
      controller?.setRate(rate);
    },
    cycleLoopMode() {
      const loopMode = getNext(LOOP_MODES, get().loopMode);
      set({ loopMode });
      controller?.setLoop(loopMode === 'one');
    },
    toggleShuffle: () =>
      set((state) => {
        const song = state.shuffle ? null : selectPlayingSongId(state);
        const played = song ? [song] : [];
        return { shuffle: !state.shuffle, shufflePlayed: played, shuffleHistory: played };
      }),

    setPlaylist: (playlist, playlistSource = null) =>
      set((state) => {
        if (!isSameList(state.playlist.map(idOf), playlist.map(idOf))) return { playlist, playlistSource };
        return state.playlistSource === playlistSource ? state : { playlistSource };
      }),
    offerPlaylist(playlist, source) {
      const state = get();
      const song = selectPlayingSongId(state);
      const isSameSource = source === state.playlistSource;
      const lacksPlayingSong = song !== null && !includesSong(playlist, song);
      const isCurrentPlaylistPlaying = song !== null && includesSong(state.playlist, song);
      if (lacksPlayingSong || (isCurrentPlaylistPlaying && !isSameSource)) return;
      if (isSameSource && isSameList(state.playlist.map(idOf), playlist.map(idOf))) return;
      set({ playlist, playlistSource: source });
    },
    releasePlaylist: (source) =>
      set((state) => {
        const song = selectPlayingSongId(state);
        const isPlaylistPlaying = song !== null && includesSong(state.playlist, song);
        return source === state.playlistSource && !isPlaylistPlaying ? NO_PLAYLIST : state;
      }),
    setPlaylistTitle: (playlistTitle) =>
      set((state) => (state.playlistTitle === playlistTitle ? state : { playlistTitle })),
    setPlaylistOpen: (playlistOpen) =>
      set((state) => (state.playlistOpen === playlistOpen ? state : { playlistOpen })),
  };
});

/** Also null while a voice message plays. */
export const selectPlayingSongId = ({ session }: Pick<AudioPlaybackState, 'session'>): string | null =>
  session && !session.isVoice ? session.attachmentId : null;

/** Returns whether only silence is left. */
export const isAtEnd = ({ currentTime, duration }: Pick<AudioPlaybackState, 'currentTime' | 'duration'>) =>
  duration > 0 && currentTime >= duration - 0.2;

/**
 * Some browsers report the part played so far as the duration of a file that does not state its length. The
 * message's own duration is rounded, so a difference of up to a second means nothing.
 */
function getFullDuration(reportedSeconds: number, session: AudioPlaybackSession | null): number {
  const statedSeconds = session?.durationSeconds ?? 0;
  return statedSeconds > reportedSeconds + 1 ? statedSeconds : reportedSeconds;
}

const idOf = ({ attachmentId }: MessageAttachment) => attachmentId;
const includesSong = (playlist: MessageAttachment[], song: string) =>
  playlist.some((entry) => idOf(entry) === song);

const isSameList = (one: string[], other: string[]) =>
  one.length === other.length && one.every((id, index) => id === other[index]);

/** Returns the next value; the first one after the last or an unknown value. */
const getNext = <T>(values: readonly T[], value: T): T =>
  values[(values.indexOf(value) + 1) % values.length] as T;

function addToShuffleHistory({ shufflePlayed, shuffleHistory }: AudioPlaybackState, song: string) {
  return {
    shufflePlayed: shufflePlayed.includes(song) ? shufflePlayed : [...shufflePlayed, song],
    shuffleHistory: shuffleHistory.at(-1) === song ? shuffleHistory : [...shuffleHistory, song],
  };
}
