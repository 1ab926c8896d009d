import type { FeedPage, FeedPreferences, FeedSource, MutedFeedSources } from '../types/feed';
import { LEGACY_SPACE_ID } from '../types/spaces';
import { parseRole } from './chats';
import { parseEnvelope } from './messages';
import {
  isFilled,
  isFlag,
  isInteger,
  isSequence,
  isText,
  listOr,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';
import { parsePerson } from './people';

const flag = or(false, isFlag);

const parseFeedSource: RecordParser<FeedSource> = recordParser(
  { id: orNull(isFilled), type: orNull(isText<FeedSource['type']>) },
  {
    title: orNull(isText),
    titleCiphertext: orNull(isText),
    metadataVersion: orNull(isInteger),
    avatarRef: orNull(isText),
    spaceId: or(LEGACY_SPACE_ID, isFilled),
    isOpen: flag,
    isChannel: flag,
    channelUsername: orNull(isText),
    discussionsEnabled: flag,
    feedOwnerId: orNull(isFilled),
    botUserId: orNull(isFilled),
    isMember: flag,
    myRole: (role) => (role ? parseRole(role) : null),
  },
);

const sources = listOr([], parseFeedSource);
const users = listOr([], parsePerson);

export const parseFeedPage: RecordParser<FeedPage> = recordParser(
  { messages: listOr(null, parseEnvelope) },
  { conversations: sources, users, nextCursor: orNull(isSequence), hasMore: flag },
);

const texts = listOr([], orNull(isText));

export const parseFeedPreferences: RecordParser<FeedPreferences> = recordParser(
  {},
  { hiddenKinds: texts, mutedConversationIds: texts },
);

export const parseMutedSources: RecordParser<MutedFeedSources> = recordParser(
  {},
  { conversations: sources, users },
);
