import { listChildren } from '@/api/parental-api';
import type { ParentalChild } from '@/model/types/parental';

/**
 * Returns the user's own child if only the response to the request was lost: the server refuses a retry, as
 * if the child belonged to someone else.
 */
export async function recoverOwnChild<T>(request: Promise<T>, email: string): Promise<T | ParentalChild> {
  try {
    return await request;
  } catch (error) {
    const { children } = await listChildren().catch(() => Promise.reject(error));
    const child = children.find(({ user }) => user.email.toLowerCase() === email.toLowerCase());
    if (!child) throw error;
    return child;
  }
}
