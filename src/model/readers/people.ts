import { asName } from '../contents/values';
import { hasVisibleLetters } from '../letters';
import type { Contact, PhoneMatch, PublicProfile, UserSummary } from '../types/people';
import type { AuthResponse, SessionUser } from '../types/session';
import {
  ifTold,
  ifToldOrNull,
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  or,
  orNull,
  type Read,
  type ReadRecord,
  recordReader,
} from './reader';

const ID = { id: orNull(isFilled) };

/** Returns the name in a displayable form, or null if it is invisible: then the username is used. */
export const readName: Read<string | null> = (value) => {
  const name = asName(value);
  return name && hasVisibleLetters(name) ? name : null;
};

const PERSON = {
  displayName: readName,
  username: orNull(isText),
  email: or('', isText),
  avatar: orNull(isText),
  avatarUrl: ifToldOrNull(isText),
  isOnline: or(false, isFlag),
  lastSeenAt: orNull(isTime),
  lastSeenApprox: ifToldOrNull(isText),
  messagingReady: ifTold(isFlag),
  readinessReason: ifTold(isText<NonNullable<UserSummary['readinessReason']>>),
  isBot: ifTold(isFlag),
  bio: ifToldOrNull(isText),
};

export const readPerson: ReadRecord<UserSummary> = recordReader(ID, PERSON);

export const readProfile: ReadRecord<PublicProfile> = recordReader(ID, {
  ...PERSON,
  phone: ifToldOrNull(isText),
  birthday: ifToldOrNull(isText),
});

/** Fields decrypted on the device do not come from the server. */
export const readContact: ReadRecord<Omit<Contact, 'displayAlias' | 'displayNote' | 'customPhotoUri'>> =
  recordReader(ID, {
    ...PERSON,
    phone: ifToldOrNull(isText),
    phoneVerified: ifTold(isFlag),
    aliasCiphertext: ifToldOrNull(isText),
    aliasVersion: ifTold(isInteger),
    noteCiphertext: ifToldOrNull(isText),
    noteVersion: ifTold(isInteger),
    photoCiphertext: ifToldOrNull(isText),
    photoVersion: ifTold(isInteger),
  });

export const readPhoneMatch: ReadRecord<PhoneMatch> = recordReader(
  { phoneNormalized: orNull(isFilled), profile: readPerson },
  {},
);

/** The signed-in user. */
export const readSessionUser: ReadRecord<SessionUser> = recordReader(ID, {
  email: orNull(isText),
  username: orNull(isText),
  displayName: orNull(isText),
  avatar: orNull(isText),
  avatarUrl: ifToldOrNull(isText),
  bio: orNull(isText),
  birthday: orNull(isText),
  phone: orNull(isText),
  phoneVerified: ifTold(isFlag),
  discoverEnabled: ifTold(isFlag),
});

export const readAuthResponse: ReadRecord<AuthResponse> = recordReader(
  { accessToken: orNull(isFilled), refreshToken: orNull(isFilled), user: readSessionUser },
  {},
);
