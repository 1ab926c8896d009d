import type { MessageAttachment } from '@/model/contents/attachments';

/** A theme of a group's talk, with messages of its own. Lives in memory only. */
export interface GroupTopic {
  id: string;
  /** Opened; "Тема" when that failed. */
  title: string;
  iconEmoji: string | null;
  /** May change it, as the group's admins may. */
  createdBy: string;
  closed: boolean;
  createdAt: string;
}

/** What topics of groups and threads of bots have in common. */
export type ChatThread = Pick<GroupTopic, 'id' | 'title' | 'createdAt'> &
  Partial<Pick<GroupTopic, 'iconEmoji'>>;

/** The same as the server has it. */
export interface WireTopic {
  id: string;
  titleCiphertext: string;
  iconEmoji: string | null;
  createdBy: string;
  /** Null while the topic is open. */
  closedAt: string | null;
  createdAt: string;
}

/** The chip beside a member's name, in a colour as it is drawn. */
export interface ResolvedMemberTag {
  color: string;
  text: string;
}

export type SharedMediaTab = 'media' | 'files' | 'links' | 'music' | 'voice';

/** One file or link of a chat's whole history. */
export interface SharedMediaEntry {
  /** Message and attachment, or message and link. */
  key: string;
  messageId: string;
  conversationId: string;
  senderId: string | null;
  createdAt: string;
  /** Of everything but links. */
  attachment?: MessageAttachment;
  url?: string;
  /** The caption in which the link stands, as markup. */
  text?: string;
}

/** What an invite link leads to. */
export interface GroupInvitePreview {
  conversationId: string;
  /** Only of groups made before titles were encrypted. */
  groupTitle?: string | null;
  groupTitleCiphertext?: string | null;
  groupAvatarRef?: string | null;
  isChannel: boolean;
  memberCount: number;
  revokedAt?: string | null;
  alreadyMember: boolean;
  joinRequestPending: boolean;
  /** Whoever accepts asks its admins. */
  joinRequestsEnabled: boolean;
}

export type JoinStatus = 'joined' | 'pending';
