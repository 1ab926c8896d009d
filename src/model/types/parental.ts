/** Accounts of children, as their parents see them. */

export type GuardianRole = 'OWNER' | 'CO_GUARDIAN';

/** Who may write to the child without a parent's approval. */
export type MessagesMode = 'EVERYONE' | 'APPROVAL' | 'CONTACTS_ONLY' | 'STRICT';

export interface ParentalPerson {
  id: string;
  displayName: string | null;
  username: string | null;
  email: string;
  avatarUrl: string | null;
}

export interface Guardian extends ParentalPerson {
  role: GuardianRole;
}

/** What the signed-in account is itself. */
export interface ParentalStatus {
  isChild: boolean;
  guardians: ParentalPerson[];
}

export interface ChildSettings {
  messagesMode: MessagesMode;
  /** The child may write to people it is allowed to reach, in the global space. */
  globalSpaceAllowed: boolean;
}

export interface ParentalChild {
  user: ParentalPerson;
  /** Of the person who asks. */
  myRole: GuardianRole;
  /** Requests that wait for a decision. */
  pendingCount: number;
  settings: ChildSettings;
  guardians: Guardian[];
}

export interface ParentalApproval {
  id: string;
  status: 'PENDING' | 'APPROVED' | 'DECLINED';
  /** Somebody writes to the child, the child to somebody, or the child adds a contact. */
  direction: 'INCOMING' | 'OUTGOING' | 'CONTACT_ADD';
  /** The other one. */
  user: ParentalPerson;
}

export interface ChildRegistration {
  email: string;
  username: string;
  displayName: string;
  phone: string;
  /** YYYY-MM-DD */
  birthday: string;
}
