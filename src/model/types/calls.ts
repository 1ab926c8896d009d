import type { UserSummary } from './people';

export type CallMedia = 'AUDIO' | 'VIDEO';

/** The server may send other values too. */
export type CallEndReason =
  | 'HANGUP'
  | 'CANCELLED'
  | 'DECLINED'
  | 'MISSED'
  | 'BUSY'
  | 'UNREACHABLE'
  | 'FAILED'
  | 'ANSWERED_ELSEWHERE'
  /** Never sent by the server, which knows only devices. */
  | 'ANSWERED_IN_OTHER_TAB'
  | (string & {});

/** The outcome of a call in the log: "COMPLETED" after a hang-up, otherwise the reason it ended. */
export type CallOutcome = 'COMPLETED' | Exclude<CallEndReason, 'HANGUP'>;

/** The server's record of a call. */
export interface CallRecord {
  id: string;
  conversationId: string;
  callerId: string;
  /** Empty if only the phone's own call screen has reported the call. */
  calleeId: string;
  media: CallMedia;
  transport: string;
  /** The app uses only "RINGING" and "ENDED". */
  status: string;
  endReason: CallEndReason | null;
  durationSeconds: number | null;
  createdAt: string;
  connectedAt: string | null;
  endedAt: string | null;
}

/** The other user, as the server's calls describe them. */
export interface CallPerson {
  id: string;
  displayName: string | null;
  username: string | null;
  avatarUrl: string | null;
}

export interface IncomingCallEvent {
  call: CallRecord;
  caller: CallPerson;
  /** ISO-8601 */
  expiresAt: string;
}

export interface IceConfiguration {
  iceServers: RTCIceServer[];
  iceTransportPolicy: RTCIceTransportPolicy;
}

export type CallInviteAck =
  | { ok: true; call: CallRecord; ringTimeoutMs: number; iceServers: IceConfiguration }
  | { ok: false; error: string; existingCallId?: string };

export type CallAcceptAck = { ok: true; iceServers: IceConfiguration } | { ok: false; error: string };

// --- The current call

export interface CallPeer {
  /** Empty if the dialled number belongs to no user: such a call rings, then appears busy. */
  id: string;
  name: string;
  avatarUri: string | null;
}

export type CallPhase = 'idle' | 'connecting' | 'outgoing' | 'incoming' | 'active' | 'reconnecting' | 'ended';

export type AudioRoute = 'EARPIECE' | 'SPEAKER' | 'WIRED_HEADSET' | 'BLUETOOTH';

export interface BluetoothAudioDevice {
  id: string;
  name: string;
  kind?: 'car' | 'headset' | 'watch' | 'other' | (string & {});
}

// --- The log

export interface LocalCallRecord {
  callId: string;
  conversationId: string;
  peerUserId: string;
  peerDisplayName: string | null;
  peerUsername: string | null;
  peerAvatarUrl: string | null;
  isOutgoing: boolean;
  media: CallMedia;
  outcome: CallOutcome | null;
  /** Null if the call never connected. */
  durationSeconds: number | null;
  /** ISO-8601. When the call started. Until the server's history is loaded, when it ended on this device. */
  createdAt: string;
}

export interface CallHistoryEntry {
  call: CallRecord;
  peer: CallPerson;
}

export interface CallHistoryPage {
  calls: CallHistoryEntry[];
  /** Cursor of the next older page. */
  nextCursor: string | null;
}

export type DialByPhoneResult =
  { ok: true; conversationId: string; peer: UserSummary } | { ok: false; reason: string };
