import type { UserSummary } from './people';

export type CallMedia = 'AUDIO' | 'VIDEO';

/** The server may tell others, too. */
export type CallEndReason =
  | 'HANGUP'
  | 'CANCELLED'
  | 'DECLINED'
  | 'MISSED'
  | 'BUSY'
  | 'UNREACHABLE'
  | 'FAILED'
  | 'ANSWERED_ELSEWHERE'
  /** The server knows devices only. */
  | 'ANSWERED_IN_OTHER_TAB'
  | (string & {});

/** How a call stands in the log: "COMPLETED" after a hang-up, else the reason for its end. */
export type CallOutcome = 'COMPLETED' | Exclude<CallEndReason, 'HANGUP'>;

/** The server's record of a call. */
export interface CallRecord {
  id: string;
  conversationId: string;
  callerId: string;
  /** Empty when only the phone's own call screen has told of the call. */
  calleeId: string;
  media: CallMedia;
  transport: string;
  /** Only "RINGING" and "ENDED" say something to the app. */
  status: string;
  endReason: CallEndReason | null;
  durationSeconds: number | null;
  createdAt: string;
  connectedAt: string | null;
  endedAt: string | null;
}

/** The other person as the server's calls name him. */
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

// --- The call on the screen

export interface CallPeer {
  /** Empty while a number that belongs to nobody is shown as busy. */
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
  /** Null when the call never connected. */
  durationSeconds: number | null;
  /** ISO-8601. The end of a call that ended on this device, until the server's history replaces it by the beginning. */
  createdAt: string;
}

export interface CallHistoryEntry {
  call: CallRecord;
  peer: CallPerson;
}

export interface CallHistoryPage {
  calls: CallHistoryEntry[];
  /** For the next older page. */
  nextCursor: string | null;
}

export type DialByPhoneResult =
  { ok: true; conversationId: string; peer: UserSummary } | { ok: false; reason: string };
