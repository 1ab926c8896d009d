import { useSyncExternalStore } from 'react';
import { Text } from 'react-native';
import { ownUserId } from '@/core/this-account';
import {
  formatContactLabel,
  getAvatarColor,
  getMentionToken,
  resolveAvatarUri,
  resolveContactName,
} from '@/model/people';
import type { Contact, UserSummary } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { Avatar } from '@/ui/avatar';
import { BotGlyph } from '@/ui/glyphs';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState } from '../../contract';
import type { ComposerDocument } from '../composer-document';
import type { SuggestionRow } from './suggestion-row';
import { matchMentions, typedMention } from './typed';

/** The members of a group whose name is begun behind an "@". */
export function useMentionRows(message: ComposerDocument): SuggestionRow[] {
  const members = useChatState(({ detail }) => (detail?.type === 'group' ? detail.members : undefined));
  const query = useSyncExternalStore(message.subscribe, () => typedMention(message));
  const contactsById = useContactsStore((state) => state.contactsById);
  if (!members || query === null) return [];
  const ownId = ownUserId();
  const others = members.flatMap(({ user }) => (user.id === ownId ? [] : user));
  return matchMentions(query, others, contactsById).map((user) => ({
    key: user.id,
    draw: () => <Person user={user} contact={contactsById[user.id]} />,
    onChoose: () => message.complete(`@${query}`, `@${getMentionToken(user)} `),
  }));
}

function Person({ user, contact }: { user: UserSummary; contact?: Contact }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const alias = contact?.displayAlias;
  return (
    <>
      <Avatar
        size={30}
        name={formatContactLabel(user, alias)}
        color={getAvatarColor(user.id)}
        uri={resolveAvatarUri(user, contact?.customPhotoUri)}
      />
      {user.isBot ? <BotGlyph size={16} color={colors.textSecondary} /> : null}
      <Text style={styles.name} numberOfLines={1}>
        {resolveContactName(user, alias)}
      </Text>
      {user.username ? (
        <Text style={styles.username} numberOfLines={1}>
          @{user.username}
        </Text>
      ) : null}
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  name: { flexShrink: 1, color: colors.text, fontSize: 15 },
  username: { flexShrink: 1, color: colors.textSecondary, fontSize: 13 },
}));
