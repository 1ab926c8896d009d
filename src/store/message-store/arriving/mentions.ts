import { mentionedNames } from '@/model/mentions';
import { getMentionToken } from '@/model/people';
import { useAuthStore } from '@/store/auth-store';

/** Returns whether a text in a group mentions the signed-in user. */
export function mentionsOwnUser(conversationType: string | null | undefined, text: string | null): boolean {
  const { user } = useAuthStore.getState();
  if (conversationType !== 'group' || !user || !text) return false;
  const names = mentionedNames(text);
  const tokens = [getMentionToken(user), getMentionToken({ email: user.email })];
  return tokens.some((token) => names.has(token.toLowerCase()));
}
