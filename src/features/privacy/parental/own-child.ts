import { listChildren } from '@/api/parental-api';
import type { ParentalChild } from '@/model/types/parental';

/**
 * What went wrong may have been the answer only. Then the child is there, and the server refuses whoever asks again, as if
 * somebody else had it.
 */
export async function orOwnChild<T>(request: Promise<T>, email: string): Promise<T | ParentalChild> {
  try {
    return await request;
  } catch (error) {
    const { children } = await listChildren().catch(() => Promise.reject(error));
    const child = children.find(({ user }) => user.email.toLowerCase() === email.toLowerCase());
    if (!child) throw error;
    return child;
  }
}
