import { listChildren } from '@/api/parental-api';
import type { ParentalChild } from '@/model/types/parental';

/**
 * Waits for a request that adds a child. If it fails although the child was added, returns that child: when
 * only the response was lost, the server refuses a retry as if the child belonged to someone else.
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
