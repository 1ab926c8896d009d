import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { createGroupConversation } from '@/api/conversations-api';
import { FormScreen } from '@/features/communities/forms/form-screen';
import { useAvatarChoice } from '@/features/communities/forms/use-avatar-choice';
import { hasAlnumEdges, TITLE_RULE } from '@/model/profile-rules';
import { showInList, useConversationListStore } from '@/store/conversation-list-store';
import { useReplaceScreen } from '@/ui/back-button';
import { Card, CardTextInput } from '@/ui/cards';
import { ErrorLine } from '@/ui/error-line';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useUnsavedScreenGuard } from '@/ui/unsaved-guard';
import { ChannelNameField } from './forms/channel-name-field';
import { CHANNEL_USERNAME_HINT, channelLink, stripScheme } from './forms/channel-names';
import { SpaceChoice, useSpaceChoice } from './forms/space-choice';
import { useChannelUsernameCheck } from './forms/use-channel-username-check';

function useNewChannel() {
  const replaceScreen = useReplaceScreen();
  const { spaceId } = useLocalSearchParams<{ spaceId?: string }>();
  const [title, setTitle] = useState('');
  const [description, setDescription] = useState('');
  const [name, setName] = useState('');
  const [isCreating, setCreating] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const nameStatus = useChannelUsernameCheck(name);
  const space = useSpaceChoice(spaceId);
  const { avatar, pickAvatar } = useAvatarChoice(null, setError);
  const canCreate = hasAlnumEdges(title) && nameStatus === 'available' && !isCreating;
  useUnsavedScreenGuard(description.trim() !== '' && !isCreating);

  const create = async () => {
    if (!canCreate) return;
    setCreating(true);
    setError(null);
    const plainTitle = title.trim();
    try {
      const channel = await createGroupConversation({
        title: plainTitle,
        description: description.trim() || undefined,
        avatarRef: avatar,
        memberIds: [],
        spaceId: space.nonGlobalId,
        isChannel: true,
        channelUsername: name,
      });
      await showInList(channel);
      void useConversationListStore.getState().syncFromServer();
      const params = { chatId: channel.id, fresh: '1', title: plainTitle };
      replaceScreen({ pathname: '/channel/access', params });
    } catch (reason) {
      setError(getConversationErrorMessage(reason, 'createGroup'));
      setCreating(false);
    }
  };
  return {
    title,
    setTitle,
    description,
    setDescription,
    name,
    setName,
    nameStatus,
    space,
    avatar,
    pickAvatar,
    isCreating,
    canCreate,
    create,
    error,
  };
}

export function NewChannelScreen() {
  const styles = useStyles();
  const form = useNewChannel();
  const hasInvalidTitle = form.title.trim() !== '' && !hasAlnumEdges(form.title);
  return (
    <FormScreen
      title="Новый канал"
      pageTitle="Каким будет новый канал?"
      error={form.error}
      button={{
        label: 'Создать канал',
        disabled: !form.canCreate,
        busy: form.isCreating,
        onPress: () => void form.create(),
      }}
    >
      <Text style={styles.hint}>Добавьте фото, чтобы канал узнавали с первого взгляда</Text>
      <AvatarButton uri={form.avatar} disabled={form.isCreating} onPress={() => void form.pickAvatar()} />
      <View>
        <Card divided invalid={hasInvalidTitle}>
          <CardTextInput
            placeholder="Название канала"
            value={form.title}
            onChangeText={form.setTitle}
            maxLength={128}
          />
          <CardTextInput
            placeholder="Описание"
            value={form.description}
            onChangeText={form.setDescription}
            maxLength={500}
            multiline
          />
        </Card>
        <ErrorLine isBelowField text={hasInvalidTitle && TITLE_RULE} />
      </View>
      <View>
        <ChannelNameField
          name={form.name}
          onChange={form.setName}
          status={form.nameStatus}
          hint={`Ссылка на канал: ${stripScheme(channelLink('ник'))}. ${CHANNEL_USERNAME_HINT}`}
          availableText={`Ник свободен · ${stripScheme(channelLink(form.name))}`}
        />
      </View>
      <SpaceChoice {...form.space} />
    </FormScreen>
  );
}

interface AvatarButtonProps {
  uri: string | null;
  disabled: boolean;
  onPress(): void;
}

function AvatarButton({ uri, disabled, onPress }: AvatarButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      style={pressFade(styles.avatar)}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel="Выбрать фото"
      onPress={onPress}
    >
      {uri ? (
        <Image source={uri} style={styles.picture} contentFit="cover" accessible={false} />
      ) : (
        <Feather name="camera" size={40} color={colors.accent} />
      )}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  avatar: {
    alignSelf: 'center',
    width: 128,
    height: 128,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 64,
    backgroundColor: colors.fillSubtle,
  },
  picture: { width: '100%', height: '100%' },
}));
