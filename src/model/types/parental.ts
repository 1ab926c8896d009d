/** Children's accounts, as their parents see them. */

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

/** The status of the signed-in account itself. */
export interface ParentalStatus {
  isChild: boolean;
  guardians: ParentalPerson[];
}

export interface ChildSettings {
  messagesMode: MessagesMode;
  /** In the global space, the child may write to people it is allowed to reach. */
  globalSpaceAllowed: boolean;
}

export interface ParentalChild {
  user: ParentalPerson;
  myRole: GuardianRole;
  /** Requests awaiting a decision. */
  pendingCount: number;
  settings: ChildSettings;
  guardians: Guardian[];
}

export interface ParentalApproval {
  id: string;
  status: 'PENDING' | 'APPROVED' | 'DECLINED';
  /** Someone writes to the child, the child writes to someone, or one of them adds the other as a contact. */
  direction: 'INCOMING' | 'OUTGOING' | 'CONTACT_ADD';
  /** The other person. */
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
