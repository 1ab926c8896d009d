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
  type RecordParser,
  recordParser,
} from './parser';

const ID = { id: orNull(isFilled) };
const PERSON = {
  displayName: orNull(isText),
  username: orNull(isText),
  email: or('', isText),
  avatarUrl: orNull(isText),
};
/** Defaults to the role with fewer rights, so that the app offers nothing that the server would reject. */
const parseGuardianRole = or('CO_GUARDIAN', isText<GuardianRole>);

const parseParentalPerson: RecordParser<ParentalPerson> = recordParser(ID, PERSON);
const parseGuardian: RecordParser<Guardian> = recordParser(ID, { ...PERSON, role: parseGuardianRole });

export const parseParentalStatus: RecordParser<ParentalStatus> = recordParser(
  {},
  { isChild: or(false, isFlag), guardians: listOr([], parseParentalPerson) },
);

const DEFAULT_SETTINGS: ChildSettings = { messagesMode: 'APPROVAL', globalSpaceAllowed: true };

export const parseChildSettings: RecordParser<ChildSettings> = recordParser(
  {},
  {
    messagesMode: or(DEFAULT_SETTINGS.messagesMode, isText<MessagesMode>),
    globalSpaceAllowed: or(DEFAULT_SETTINGS.globalSpaceAllowed, isFlag),
  },
);

export const parseChild: RecordParser<ParentalChild> = recordParser(
  { user: parseParentalPerson },
  {
    myRole: parseGuardianRole,
    pendingCount: or(0, isInteger),
    // A list of children may omit what only the page of a single child shows.
    settings: (value) => parseChildSettings(value) ?? DEFAULT_SETTINGS,
    guardians: listOr([], parseGuardian),
  },
);

export const parseApproval: RecordParser<ParentalApproval> = recordParser(
  { ...ID, user: parseParentalPerson },
  {
    status: or('PENDING', isText<ParentalApproval['status']>),
    direction: or('INCOMING', isText<ParentalApproval['direction']>),
  },
);
