import { asName } from '../contents/values';
import { hasVisibleCharacters } from '../graphemes';
import type { Contact, PhoneMatch, PublicProfile, UserSummary } from '../types/people';
import type { AuthResponse, SessionUser } from '../types/session';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  optional,
  optionalOrNull,
  or,
  orNull,
  type Parser,
  type RecordParser,
  recordParser,
} from './parser';

const ID = { id: orNull(isFilled) };

/** Returns the name in a displayable form, or null if it is invisible: then the username is used. */
export const parseName: Parser<string | null> = (value) => {
  const name = asName(value);
  return name && hasVisibleCharacters(name) ? name : null;
};

const PERSON = {
  displayName: parseName,
  username: orNull(isText),
  email: or('', isText),
  avatar: orNull(isText),
  avatarUrl: optionalOrNull(isText),
  isOnline: or(false, isFlag),
  lastSeenAt: orNull(isTime),
  lastSeenApprox: optionalOrNull(isText),
  messagingReady: optional(isFlag),
  readinessReason: optional(isText<NonNullable<UserSummary['readinessReason']>>),
  isBot: optional(isFlag),
  bio: optionalOrNull(isText),
};

export const parsePerson: RecordParser<UserSummary> = recordParser(ID, PERSON);

export const parseProfile: RecordParser<PublicProfile> = recordParser(ID, {
  ...PERSON,
  phone: optionalOrNull(isText),
  birthday: optionalOrNull(isText),
});

/** Fields decrypted on the device do not come from the server. */
export const parseContact: RecordParser<Omit<Contact, 'displayAlias' | 'displayNote' | 'customPhotoUri'>> =
  recordParser(ID, {
    ...PERSON,
    phone: optionalOrNull(isText),
    phoneVerified: optional(isFlag),
    aliasCiphertext: optionalOrNull(isText),
    aliasVersion: optional(isInteger),
    noteCiphertext: optionalOrNull(isText),
    noteVersion: optional(isInteger),
    photoCiphertext: optionalOrNull(isText),
    photoVersion: optional(isInteger),
  });

export const parsePhoneMatch: RecordParser<PhoneMatch> = recordParser(
  { phoneNormalized: orNull(isFilled), profile: parsePerson },
  {},
);

/** The signed-in user. */
export const parseSessionUser: RecordParser<SessionUser> = recordParser(ID, {
  email: orNull(isText),
  username: orNull(isText),
  displayName: orNull(isText),
  avatar: orNull(isText),
  avatarUrl: optionalOrNull(isText),
  bio: orNull(isText),
  birthday: orNull(isText),
  phone: orNull(isText),
  phoneVerified: optional(isFlag),
  discoverEnabled: optional(isFlag),
});

export const parseAuthResponse: RecordParser<AuthResponse> = recordParser(
  { accessToken: orNull(isFilled), refreshToken: orNull(isFilled), user: parseSessionUser },
  {},
);
