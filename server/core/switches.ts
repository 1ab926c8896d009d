/** What people and tests can change about the running server at its control port. */
export interface Switches {
  /** Wait before answering requests whose path begins with `delayPath`. */
  delayMs: number;
  delayPath: string;
  /** The next requests that match fail; "drop": they are carried out, but the answer gets lost. */
  failNext: {
    count: number;
    status: number | 'drop';
    method?: string;
    path?: string;
    body?: unknown;
  } | null;
  /** Every request is answered with 426 and these fields. */
  updateRequired: { apkUrl?: string; reason?: string; rustoreUrl?: string; desktopUrl?: string } | null;
  /** Paths answered as if this server did not know them. */
  missing: string[];
  /** false: files go through part and single addresses only. */
  stream: boolean;
  /** Files up to so many bytes are sent in one piece, larger ones in parts of `partSize`. */
  singleLimit: number;
  partSize: number;
  /** How much of the messages one answer holds: whoever writes long ones makes it heavy for nobody else. */
  pageBytes: number;
  /** What becomes of a voice message that is to be transcribed. */
  transcription: 'done' | 'failed' | 'never';
  accessTokenSeconds: number;
  codeCooldownSeconds: number;
  codeMinutes: number;
  codeAttempts: number;
  /** How old a device must be to end others. */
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
