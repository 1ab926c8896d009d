export interface AudioPlayerStatus {
  isPlaying: boolean;
  /** Seconds, like `duration`, which is 0 until it is known. */
  currentTime: number;
  duration: number;
  /** The sound is over. May be told more than once. */
  hasEnded: boolean;
  /** It cannot be played. */
  hasFailed: boolean;
}

export interface AudioPlayerListener {
  onStatus(status: AudioPlayerStatus): void;
  /** Keys and the lock screen ask for another track. */
  onSkip?(direction: 1 | -1): void;
}

export interface LockScreenTexts {
  title: string;
  artist: string;
  artworkUrl?: string;
}

/** What fails in a player leaves silence, and no call throws. */
export interface AudioPlayer {
  /** Another sound, from its beginning. Rate and loop must be set anew. */
  replace(uri: string): void;
  play(): void;
  pause(): void;
  seekTo(seconds: number): void;
  /** The sound begins again by itself. */
  setLoop(isOn: boolean): void;
  /** Voices keep their pitch. */
  setRate(rate: number): void;
  showOnLockScreen(texts: LockScreenTexts, hasTracks: boolean): void;
  updateLockScreen(texts: LockScreenTexts): void;
  release(): void;
}
