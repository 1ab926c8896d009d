import { Text } from 'react-native';
import { formatContactLabel, getAvatarColor, resolveAvatarUri, resolveContactName } from '@/model/people';
import type { Contact, UserSummary } from '@/model/types/people';
import { Avatar } from '@/ui/avatar';
import { BotGlyph } from '@/ui/glyphs';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

/** Somebody who can be mentioned. */
export function MentionedPerson({ user, contact }: { user: UserSummary; contact?: Contact }) {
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
