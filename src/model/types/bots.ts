/** What a mini app asks for, and what it is told. */

export interface MiniAppUsersRequest {
  /** 1 to 100 */
  maxQuantity: number;
  title: string;
  buttonText: string;
  excludeUserIds?: string[];
}

/** Somebody whom the user has picked. */
export interface MiniAppSharedUser {
  id: string;
  /** Left out for people without one. */
  username?: string;
  display_name: string;
}
