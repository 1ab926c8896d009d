import { memo } from 'react';
import { Text } from 'react-native';
import { formatContactLabel, getAvatarColor, resolveAvatarUri, resolveContactName } from '@/model/people';
import type { CallMedia } from '@/model/types/calls';
import type { Contact } from '@/model/types/people';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { CallRow } from '../log/call-row';

const ROW_STYLE = { minHeight: 60, paddingVertical: 8 };

interface PersonRowProps {
  contact: Contact;
  onCall(contact: Contact, media: CallMedia): void;
}

/** A person to call. Memoised: pass a stable handler. */
export const PersonRow = memo(function PersonRow({ contact, onCall }: PersonRowProps) {
  const styles = useStyles();
  const name = resolveContactName(contact, contact.displayAlias);
  const onAudio = () => onCall(contact, 'AUDIO');
  return (
    <CallRow
      gap={4}
      rowStyle={ROW_STYLE}
      buttons={[
        { media: 'AUDIO', name, onPress: onAudio },
        { media: 'VIDEO', name, onPress: () => onCall(contact, 'VIDEO') },
      ]}
      onPress={onAudio}
    >
      <Avatar
        size={44}
        name={name}
        color={getAvatarColor(contact.id)}
        uri={resolveAvatarUri(contact, contact.customPhotoUri)}
      />
      <Text style={styles.name} numberOfLines={1}>
        {formatContactLabel(contact, contact.displayAlias)}
      </Text>
    </CallRow>
  );
});

const useStyles = makeStyles((colors) => ({
  name: {
    flex: 1,
    minWidth: 0,
    marginLeft: 8,
    color: colors.text,
    fontSize: 16,
    lineHeight: 21,
    fontWeight: '600',
  },
}));
