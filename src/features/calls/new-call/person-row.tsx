import { memo } from 'react';
import { Pressable, Text } from 'react-native';
import { formatContactLabel, getAvatarColor, resolveAvatarUri, resolveContactName } from '@/model/people';
import type { CallMedia } from '@/model/types/calls';
import type { Contact } from '@/model/types/people';
import { Avatar } from '@/ui/avatar';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CallMediaButton } from '../log/call-media-button';

interface PersonRowProps {
  contact: Contact;
  onCall(contact: Contact, media: CallMedia): void;
}

/** Somebody to call. Pass a handler that stays the same. */
export const PersonRow = memo(function PersonRow({ contact, onCall }: PersonRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const name = resolveContactName(contact, contact.displayAlias);
  const onAudio = () => onCall(contact, 'AUDIO');
  return (
    <Pressable
      style={pressFill(styles.row, colors.fillSubtle)}
      accessibilityRole="button"
      accessibilityHint="Позвонить"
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
      <CallMediaButton media="AUDIO" name={name} onPress={onAudio} />
      <CallMediaButton media="VIDEO" name={name} onPress={() => onCall(contact, 'VIDEO')} />
    </Pressable>
  );
});

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    minHeight: 60,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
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
