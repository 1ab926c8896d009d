/** The signed-in user as the server sends it; always replaced as a whole. */
export interface SessionUser {
  id: string;
  email: string | null;
  username: string | null;
  displayName: string | null;
  avatar: string | null;
  avatarUrl?: string | null;
  bio: string | null;
  /** YYYY-MM-DD */
  birthday: string | null;
  phone: string | null;
  phoneVerified?: boolean;
  discoverEnabled?: boolean;
}

export interface AuthResponse {
  accessToken: string;
  refreshToken: string;
  user: SessionUser;
}

/** A chat's new preview line, as delivered by a push. */
export interface PushPreview {
  conversationId: string;
  text: string;
  /** ISO-8601 */
  sentAt: string;
  senderId?: string;
}

export interface PushCount {
  conversationId: string;
  unreadCount: number;
  /** 1 to 19 decimal digits */
  inboxRevision: string;
}

/** What the native module passes on for every message push; lists are JSON strings. */
export interface InboxSyncTaskData {
  syncId: string;
  previews?: string;
  envelopes?: string;
  counts?: string;
  /** The inbox revision after this push. */
  hintRevision?: string;
}
