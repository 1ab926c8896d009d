import type { ConversationMember, MemberRole } from '@/model/types/chats';

export type Member = Pick<ConversationMember, 'userId' | 'role' | 'tag' | 'user'>;

/** Props of the sheet that makes a bot an admin or changes its admin rights. */
export interface BotRightsProps<M extends Member, Right extends string> {
  member: M;
  onSave(userId: string, rights: Right[]): Promise<M>;
  /** The caller displays the updated bot and closes the sheet. */
  onDone(member: M): void;
  onDemote(): void;
  onCancel(): void;
}

export const KIND_GENITIVE = { group: 'группы', channel: 'канала', space: 'пространства' };

/** Member management of a group, channel or space. */
export interface Community<M extends Member, Right extends string> {
  kind: keyof typeof KIND_GENITIVE;
  /** Space for direct chats with the members. */
  spaceId: string | null | undefined;
  /** Whether the user is an owner or admin. */
  canManage: boolean;
  setTag(userId: string, tag: string | null): Promise<M>;
  setRole(userId: string, role: MemberRole, botRights?: Right[]): Promise<M>;
  remove(userId: string): Promise<void>;
  /** Updates the displayed member. */
  updateDisplayedMember(member: M): void;
  removeDisplayedMember(userId: string): void;
  getErrorText(reason: unknown, change: 'changeRole' | 'removeMember'): string;
}
