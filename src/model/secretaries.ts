import type { SecretaryRule } from './types/bots';
import { LEGACY_SPACE_ID } from './types/spaces';

export type SecretaryScope =
  { kind: 'chat'; conversationId: string } | { kind: 'space'; spaceId: string } | { kind: 'default' };

export interface EffectiveSecretary {
  /** Null if turned off there. */
  botUserId: string | null;
  from: SecretaryScope['kind'];
}

export const createRule = (scope: SecretaryScope, botUserId: string | null): SecretaryRule => ({
  botUserId,
  spaceId: scope.kind === 'space' ? scope.spaceId : null,
  conversationId: scope.kind === 'chat' ? scope.conversationId : null,
});

export function matchesScope(rule: SecretaryRule, scope: SecretaryScope): boolean {
  if (scope.kind === 'chat') return rule.conversationId === scope.conversationId;
  if (rule.conversationId) return false;
  return scope.kind === 'space' ? rule.spaceId === scope.spaceId : !rule.spaceId;
}

/** Returns who replies in a chat. Its own rule takes precedence, then its space's, then the default. */
export function effectiveSecretary(
  rules: readonly SecretaryRule[],
  { conversationId, spaceId }: { conversationId: string; spaceId?: string | null },
): EffectiveSecretary | null {
  const scopes: SecretaryScope[] = [
    { kind: 'chat', conversationId },
    { kind: 'space', spaceId: spaceId || LEGACY_SPACE_ID },
    { kind: 'default' },
  ];
  for (const scope of scopes) {
    const rule = rules.find((candidate) => matchesScope(candidate, scope));
    if (rule) return { botUserId: rule.botUserId, from: scope.kind };
  }
  return null;
}
