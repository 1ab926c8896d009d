import { useState } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { ownUserId } from '@/core/current-account';
import { useContactsStore } from '@/store/contacts-store';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { UserListItem } from '@/ui/user-row';
import type { Member } from './community';
import { resolveEffectiveMemberTag, withTagColor } from './member-tags';

interface MemberRowProps {
  member: Member;
  spaceTag?: string | null;
  isBusy: boolean;
  onPress(): void;
  onPressTag?(): void;
}

export function MemberRow({ member, spaceTag, isBusy, onPress, onPressTag }: MemberRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const alias = useContactsStore((state) => state.contactsById[member.userId]?.displayAlias);
  const tag = resolveEffectiveMemberTag(member, spaceTag);
  const [isCurrentUser] = useState(() => member.userId === ownUserId());
  const displayedTag = tag && withTagColor(tag, colors);
  return (
    <View style={[styles.row, (isBusy || displayedTag) && styles.marked]}>
      <View style={styles.person}>
        <UserListItem
          user={member.user}
          contactAlias={alias}
          showHandle
          showPresence
          onPress={isCurrentUser ? undefined : onPress}
        />
      </View>
      {isBusy ? (
        <ActivityIndicator size="small" color={colors.accent} />
      ) : displayedTag ? (
        <Pressable
          {...hitArea(8)}
          style={pressFade([styles.tag, { borderColor: displayedTag.color }])}
          disabled={!onPressTag}
          accessibilityRole={onPressTag ? 'button' : undefined}
          accessibilityLabel={onPressTag ? `Тег: ${displayedTag.text}` : undefined}
          onPress={onPressTag}
        >
          <Text style={[styles.tagText, { color: displayedTag.color }]} numberOfLines={1}>
            {displayedTag.text}
          </Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center' },
  marked: { paddingRight: 16 },
  person: { flex: 1, minWidth: 0 },
  tag: { maxWidth: 120, paddingHorizontal: 9, paddingVertical: 3, borderWidth: 1, borderRadius: 12 },
  tagText: { fontSize: 12, lineHeight: 16, fontWeight: '500' },
}));
