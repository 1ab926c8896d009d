/** Settings of the running server that developers and tests can change through the control port. */
export interface Switches {
  /** Delays requests whose path starts with `delayPath`. */
  delayMs: number;
  delayPath: string;
  /** Makes the next matching requests fail. "drop" carries them out but loses the response. */
  failNext: {
    count: number;
    status: number | 'drop';
    method?: string;
    path?: string;
    body?: unknown;
  } | null;
  /** Answers every request with 426 and these fields. */
  updateRequired: { apkUrl?: string; reason?: string; rustoreUrl?: string; desktopUrl?: string } | null;
  /** Paths that this server pretends not to know. */
  missing: string[];
  /** false disables the stream endpoints, leaving URLs for parts and whole files. */
  stream: boolean;
  /** Files up to this size in bytes are uploaded in one piece, larger ones in parts of `partSize`. */
  singleLimit: number;
  partSize: number;
  /** Maximum size of one page of messages, so that long messages do not slow others down. */
  pageBytes: number;
  /** Outcome of voice message transcription. */
  transcription: 'done' | 'failed' | 'unfinished';
  accessTokenSeconds: number;
  codeCooldownSeconds: number;
  codeMinutes: number;
  codeAttempts: number;
  /** Minimum age of a device that may sign out other devices. */
  revokeLockDays: number;
  /** How long a call rings. */
  ringMs: number;
  /** false: background connections are never confirmed. */
  backgroundConnections: boolean;
  /** Names of real-time events that are not sent. */
  muteEvents: string[];
  appVersion: string;
  desktopUrl: string;
}

export const DEFAULT_SWITCHES: Readonly<Switches> = {
  delayMs: 0,
  delayPath: '',
  failNext: null,
  updateRequired: null,
  missing: [],
  stream: true,
  singleLimit: 8 * 1024 * 1024,
  partSize: 8 * 1024 * 1024,
  pageBytes: 2_000_000,
  transcription: 'done',
  accessTokenSeconds: 900,
  codeCooldownSeconds: 60,
  codeMinutes: 10,
  codeAttempts: 5,
  revokeLockDays: 0,
  ringMs: 30_000,
  backgroundConnections: true,
  muteEvents: [],
  appVersion: '1.0.0',
  desktopUrl: '',
};
