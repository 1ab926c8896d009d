export interface RecorderStatus {
  durationMs: number;
  /** In decibels below the maximum; null if unavailable. */
  db: number | null;
  /** The microphone was disconnected. The recording so far is kept, but no more will follow. */
  hasEnded?: boolean;
}

/** A running recording. */
export interface AudioRecorder {
  getStatus(): RecorderStatus;
  pause(): void;
  resume(): void;
  /** Releases the microphone. Returns the URI of an MPEG-4 file, or null if nothing was written. */
  stop(): Promise<string | null>;
}
