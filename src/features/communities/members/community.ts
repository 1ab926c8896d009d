import type { ConversationMember, MemberRole } from '@/model/types/chats';

export type Member = Pick<ConversationMember, 'userId' | 'role' | 'tag' | 'user'>;

/** The sheet that makes a bot an admin, and changes what it may do as one. */
export interface BotRightsProps<M extends Member, Right extends string> {
  member: M;
  onSave(userId: string, rights: Right[]): Promise<M>;
  /** The caller shows the bot as it is now, and closes the sheet. */
  onDone(member: M): void;
  onDemote(): void;
  onCancel(): void;
}

export const WHOSE = { group: 'группы', channel: 'канала', space: 'пространства' };

/** A group, channel or space, as far as its members are concerned. */
export interface Community<M extends Member, Right extends string> {
  kind: keyof typeof WHOSE;
  /** Where one writes to its members. */
  spaceId: string | null | undefined;
  /** The user may lead it. */
  manages: boolean;
  setTag(userId: string, tag: string | null): Promise<M>;
  setRole(userId: string, role: MemberRole, botRights?: Right[]): Promise<M>;
  remove(userId: string): Promise<void>;
  /** Shows a member as he is now. */
  put(member: M): void;
  drop(userId: string): void;
  failure(reason: unknown, change: 'changeRole' | 'removeMember'): string;
}
