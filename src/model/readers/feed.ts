import type { FeedPage, FeedPreferences, FeedSource, MutedFeedSources } from '../types/feed';
import { LEGACY_SPACE_ID } from '../types/spaces';
import { readRole } from './chats';
import { readEnvelope } from './messages';
import { readPerson } from './people';
import {
  isFilled,
  isFlag,
  isInteger,
  isSequence,
  isText,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

const flag = or(false, isFlag);

const readFeedSource: ReadRecord<FeedSource> = recordReader(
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
    myRole: (role) => (role ? readRole(role) : null),
  },
);

const sources = listOr([], readFeedSource);
const users = listOr([], readPerson);

export const readFeedPage: ReadRecord<FeedPage> = recordReader(
  { messages: listOr(null, readEnvelope) },
  { conversations: sources, users, nextCursor: orNull(isSequence), hasMore: flag },
);

const texts = listOr([], orNull(isText));

export const readFeedPreferences: ReadRecord<FeedPreferences> = recordReader(
  {},
  { hiddenKinds: texts, mutedConversationIds: texts },
);

export const readMutedSources: ReadRecord<MutedFeedSources> = recordReader(
  {},
  { conversations: sources, users },
);
