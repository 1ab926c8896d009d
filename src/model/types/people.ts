/** Users as the server, the device and the screens know them. */

export type ReadinessReason = 'READY' | 'NO_DEVICE' | 'NO_PREKEYS' | 'DELETED';

/** What is needed to display a person's name and avatar. */
export interface PersonRecord {
  id: string;
  displayName?: string | null;
  username?: string | null;
  email?: string | null;
  avatar?: string | null;
  avatarUrl?: string | null;
}

/** A user as included in lists, search results, chat participants and members. */
export interface UserSummary {
  id: string;
  displayName: string | null;
  /** Without the leading "@". */
  username: string | null;
  /** Empty for other users. */
  email: string;
  /** The thumbnail as a data URL. */
  avatar: string | null;
  avatarUrl?: string | null;
  isOnline: boolean;
  lastSeenAt: string | null;
  /** "recently", or another value for long ago, if the exact time is hidden. */
  lastSeenApprox?: string | null;
  /** The user has a device that can receive encrypted messages. */
  messagingReady?: boolean;
  readinessReason?: ReadinessReason;
  isBot?: boolean;
  /** Only for bots in search results. */
  bio?: string | null;
}

/** `phone`, `birthday` and `bio` are null if the user hides them. */
export interface PublicProfile extends UserSummary {
  phone?: string | null;
  /** YYYY-MM-DD */
  birthday?: string | null;
  bio?: string | null;
}

export interface Contact extends UserSummary {
  phone?: string | null;
  phoneVerified?: boolean;
  /** Alias, note and photo are encrypted on the device; versions start at 0. */
  aliasCiphertext?: string | null;
  aliasVersion?: number;
  noteCiphertext?: string | null;
  noteVersion?: number;
  photoCiphertext?: string | null;
  photoVersion?: number;
  /** Decrypted values, which exist only on the device. */
  displayAlias?: string | null;
  displayNote?: string | null;
  customPhotoUri?: string | null;
}

export interface PhoneMatch {
  /** The digits as sent. */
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
  /** ISO-8601; null if unknown or hidden. */
  lastSeenAt: string | null;
  /** "recently", or another value for long ago, if the exact time is hidden. */
  lastSeenApprox?: string | null;
}
