import { listChildren } from '@/api/parental-api';
import type { ParentalChild } from '@/model/types/parental';

/**
 * Waits for a request that adds a child. If it fails although the child was added, returns that child: when
 * only the response was lost, the server refuses a retry as if the child belonged to someone else. `username`
 * distinguishes a new child from a sibling who already has this address.
 */
export async function recoverOwnChild<T>(
  request: Promise<T>,
  email: string,
  username?: string,
): Promise<T | ParentalChild> {
  try {
    return await request;
  } catch (error) {
    const { children } = await listChildren();
    const child = children.find(({ user }) => user.email.toLowerCase() === email.toLowerCase());
    const isSibling = username && child?.user.username?.toLowerCase() !== username.toLowerCase();
    if (!child || isSibling) throw error;
    return child;
  }
}
