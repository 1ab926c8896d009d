import { Text } from 'react-native';
import {
  formatContactLabel,
  getAvatarColor,
  getMentionToken,
  resolveAvatarUri,
  resolveContactName,
} from '@/model/people';
import type { Contact, UserSummary } from '@/model/types/people';
import { Avatar } from '@/ui/avatar';
import { BotGlyph } from '@/ui/glyphs';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { SuggestionRow } from './suggestion-row';
import { matchMentions } from './typed-text';

/** Suggests people for the start of a name. `complete` replaces it with a mention. */
export function createMentionRows(
  query: string,
  people: UserSummary[],
  contactsById: Readonly<Record<string, Contact>>,
  complete: (mention: string) => void,
): SuggestionRow[] {
  const matches = matchMentions(query, people, contactsById);
  // Once a username is complete, Enter no longer chooses a row.
  const isComplete = matches.some((user) => getMentionToken(user)?.toLowerCase() === query.toLowerCase());
  return matches.map((user) => ({
    key: user.id,
    render: () => <MentionedPerson user={user} contact={contactsById[user.id]} />,
    onChoose: () => complete(`@${getMentionToken(user)} `),
    isDefault: !isComplete,
  }));
}

function MentionedPerson({ user, contact }: { user: UserSummary; contact?: Contact }) {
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
