/** People as the server, the device and the screens know them. */

export type ReadinessReason = 'READY' | 'NO_DEVICE' | 'NO_PREKEYS' | 'DELETED';

/** What is needed to name a person and draw the avatar. */
export interface PersonRecord {
  id: string;
  displayName?: string | null;
  username?: string | null;
  email?: string | null;
  avatar?: string | null;
  avatarUrl?: string | null;
}

/** A person as lists, searches, chat participants and members carry him. */
export interface UserSummary {
  id: string;
  displayName: string | null;
  /** Without the leading "@". */
  username: string | null;
  /** Empty for other people. */
  email: string;
  /** The small picture as a data text. */
  avatar: string | null;
  avatarUrl?: string | null;
  isOnline: boolean;
  lastSeenAt: string | null;
  /** "recently", or another text for long ago, when the exact time is hidden. */
  lastSeenApprox?: string | null;
  /** The person has a device that can receive encrypted messages. */
  messagingReady?: boolean;
  readinessReason?: ReadinessReason;
  isBot?: boolean;
  /** Bots in search results only. */
  bio?: string | null;
}

/** Each of the three is null when its owner hides it. */
export interface PublicProfile extends UserSummary {
  phone?: string | null;
  /** YYYY-MM-DD */
  birthday?: string | null;
  bio?: string | null;
}

export interface Contact extends UserSummary {
  phone?: string | null;
  phoneVerified?: boolean;
  /** Alias, note and photo are sealed on the device; versions count from 0. */
  aliasCiphertext?: string | null;
  aliasVersion?: number;
  noteCiphertext?: string | null;
  noteVersion?: number;
  photoCiphertext?: string | null;
  photoVersion?: number;
  /** Opened values; they exist on the device only. */
  displayAlias?: string | null;
  displayNote?: string | null;
  customPhotoUri?: string | null;
}

export interface PhoneMatch {
  /** The digits as they were sent. */
  phoneNormalized: string;
  profile: UserSummary;
}

export interface PhoneBookEntry {
  phone: string;
  nameCiphertext: string;
}

export type PrivacyAudience = 'EVERYONE' | 'CONTACTS' | 'NOBODY';

export type PrivacyField =
  | 'lastSeen'
  | 'profilePhoto'
  | 'phone'
  | 'birthday'
  | 'messages'
  | 'calls'
  | 'groupInvites'
  | 'spaceInvites'
  | 'foundByEmail'
  | 'foundByUsername'
  | 'foundByPhone';

export type PrivacySettings = Record<PrivacyField, PrivacyAudience>;

export interface PresenceStatus {
  isOnline: boolean;
  /** ISO-8601; null when unknown or hidden. */
  lastSeenAt: string | null;
  /** "recently", or another value for long ago, when the exact time is hidden. */
  lastSeenApprox?: string | null;
}
