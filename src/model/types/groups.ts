import type { MessageAttachment } from '@/model/contents/attachments';

/** A topic of a group, with its own messages. Kept only in memory. */
export interface GroupTopic {
  id: string;
  /** Decrypted; "Тема" if that failed. */
  title: string;
  iconEmoji: string | null;
  /** This user may change the topic, as may the group's administrators. */
  createdBy: string;
  closed: boolean;
  createdAt: string;
}

/** The common fields of group topics and bot threads. */
export type ChatThread = Pick<GroupTopic, 'id' | 'title' | 'createdAt'> &
  Partial<Pick<GroupTopic, 'iconEmoji'>>;

/** A topic as the server sends it. */
export interface WireTopic {
  id: string;
  titleCiphertext: string;
  iconEmoji: string | null;
  createdBy: string;
  /** Null while the topic is open. */
  closedAt: string | null;
  createdAt: string;
}

/** The tag next to a member's name, in the colour in which it is displayed. */
export interface ResolvedMemberTag {
  color: string;
  text: string;
}

export type SharedMediaTab = 'media' | 'files' | 'links' | 'music' | 'voice';

/** A file or link from a chat's entire history. */
export interface SharedMediaEntry {
  /** Identifies message and attachment, or message and link. */
  key: string;
  messageId: string;
  conversationId: string;
  senderId: string | null;
  createdAt: string;
  /** Absent for links. */
  attachment?: MessageAttachment;
  url?: string;
  /** The caption that contains the link, as markup. */
  text?: string;
}

/** What an invite link leads to. */
export interface GroupInvitePreview {
  conversationId: string;
  /** Only for groups created before titles were encrypted. */
  groupTitle?: string | null;
  groupTitleCiphertext?: string | null;
  groupAvatarRef?: string | null;
  isChannel: boolean;
  memberCount: number;
  revokedAt?: string | null;
  alreadyMember: boolean;
  joinRequestPending: boolean;
  /** Accepting the invitation sends a request to the administrators. */
  joinRequestsEnabled: boolean;
}

export type JoinStatus = 'joined' | 'pending';
