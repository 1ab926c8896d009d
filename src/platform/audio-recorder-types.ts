export interface RecorderLevel {
  durationMs: number;
  /** In decibels below the loudest; null when there is none. */
  db: number | null;
  /** The microphone has gone. What it has heard is there, and no more will come. */
  hasEnded?: boolean;
}

/** A recording that runs. */
export interface AudioRecorder {
  level(): RecorderLevel;
  pause(): void;
  resume(): void;
  /** Lets go of the microphone. The address of an MPEG-4 file, or null when nothing was written. */
  stop(): Promise<string | null>;
}
