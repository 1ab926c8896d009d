import type {
  ChildSettings,
  Guardian,
  GuardianRole,
  MessagesMode,
  ParentalApproval,
  ParentalChild,
  ParentalPerson,
  ParentalStatus,
} from '../types/parental';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

const ID = { id: orNull(isFilled) };
const PERSON = {
  displayName: orNull(isText),
  username: orNull(isText),
  email: or('', isText),
  avatarUrl: orNull(isText),
};
/** The lesser role: it offers nothing that the server would reject. */
const readRole = or('CO_GUARDIAN', isText<GuardianRole>);

const readParentalPerson: ReadRecord<ParentalPerson> = recordReader(ID, PERSON);
const readGuardian: ReadRecord<Guardian> = recordReader(ID, { ...PERSON, role: readRole });

export const readParentalStatus: ReadRecord<ParentalStatus> = recordReader(
  {},
  { isChild: or(false, isFlag), guardians: listOr([], readParentalPerson) },
);

const DEFAULT_SETTINGS: ChildSettings = { messagesMode: 'APPROVAL', globalSpaceAllowed: true };

export const readChildSettings: ReadRecord<ChildSettings> = recordReader(
  {},
  {
    messagesMode: or(DEFAULT_SETTINGS.messagesMode, isText<MessagesMode>),
    globalSpaceAllowed: or(DEFAULT_SETTINGS.globalSpaceAllowed, isFlag),
  },
);

export const readChild: ReadRecord<ParentalChild> = recordReader(
  { user: readParentalPerson },
  {
    myRole: readRole,
    pendingCount: or(0, isInteger),
    // A list of children may omit what only the page of a single child shows.
    settings: (value) => readChildSettings(value) ?? DEFAULT_SETTINGS,
    guardians: listOr([], readGuardian),
  },
);

export const readApproval: ReadRecord<ParentalApproval> = recordReader(
  { ...ID, user: readParentalPerson },
  {
    status: or('PENDING', isText<ParentalApproval['status']>),
    direction: or('INCOMING', isText<ParentalApproval['direction']>),
  },
);
