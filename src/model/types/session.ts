/** The signed-in person as the server sends it; always replaced whole. */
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

/** A chat's new preview line as a push brings it. */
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

/** What the native module hands over for every message push; the lists travel as JSON texts. */
export interface InboxSyncTaskData {
  syncId: string;
  previews?: string;
  envelopes?: string;
  counts?: string;
  /** The inbox revision that the push brings the inbox to. */
  hintRevision?: string;
}
