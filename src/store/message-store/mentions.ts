import { getMentionToken } from '@/model/people';
import { useAuthStore } from '@/store/auth-store';

/** A full stop behind a name ends the sentence. */
const MENTION = /@([A-Za-z0-9_.-]*[A-Za-z0-9_])/g;

/** Whether a text in a group names the signed-in user. */
export function mentionsOwnUser(conversationType: string | null | undefined, text: string | null): boolean {
  const { user } = useAuthStore.getState();
  if (conversationType !== 'group' || !user || !text) return false;
  const tokens = [getMentionToken(user), getMentionToken({ email: user.email })]
    .map((token) => token?.toLowerCase())
    .filter(Boolean);
  return [...text.matchAll(MENTION)].some(([, name]) => tokens.includes(name!.toLowerCase()));
}
