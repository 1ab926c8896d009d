export interface AudioPlayerStatus {
  isPlaying: boolean;
  /** In seconds, like `duration`, which is 0 until it is known. */
  currentTime: number;
  duration: number;
  /** Playback has finished. May be reported more than once. */
  hasEnded: boolean;
  /** The file cannot be played. */
  hasFailed: boolean;
}

export interface AudioPlayerListener {
  onStatus(status: AudioPlayerStatus): void;
  /** Called when media keys or the lock screen request another track. */
  onSkip?(direction: 1 | -1): void;
}

export interface LockScreenMetadata {
  title: string;
  artist: string;
  artworkUrl?: string;
}

/** Errors in a player only lead to silence: no method throws. */
export interface AudioPlayer {
  /** Loads another file from the start. Rate and loop have to be set again. */
  replace(uri: string): void;
  play(): void;
  pause(): void;
  seekTo(seconds: number): void;
  /** Repeats the file automatically. */
  setLoop(isOn: boolean): void;
  /** Changes the speed but not the pitch. */
  setRate(rate: number): void;
  showOnLockScreen(metadata: LockScreenMetadata, hasSkipButtons: boolean): void;
  updateLockScreen(metadata: LockScreenMetadata): void;
  release(): void;
}
