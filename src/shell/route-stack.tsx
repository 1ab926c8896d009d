import { Stack } from 'expo-router';
import { SuspenseFallbackContext } from 'expo-router/build/Route';
import { useNavigationState } from 'expo-router/build/react-navigation/core/useNavigationState';
import { useEffect } from 'react';
import { useAuthStore } from '@/store/auth-store';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { useTheme } from '@/ui/theme/use-theme';
import { SETTINGS_PAGES, useDetailPopupLayout } from '@/ui/wide-layout';
import { HiddenChatGuard } from './hidden-chat-guard';
import { renderScreenBoundary } from './screen-boundary';
import { BareScreenPlaceholder, TabPlaceholder, TitledScreenPlaceholder } from './screen-placeholder';

type Options = React.ComponentProps<typeof Stack.Screen>['options'];

/** Card over the current screen, in windows that are wide enough. */
const POPUP: Options = {
  presentation: 'transparentModal',
  animation: 'fade',
  headerShown: false,
  contentStyle: { backgroundColor: 'transparent' },
};

/** The chat animates itself in and out. */
const CHAT: Options = { ...POPUP, animation: 'none' };

const NO_HEADER: Options = { headerShown: false };
const titled = (title: string): Options => ({ title });
const modal = (title: string): Options => ({ title, presentation: 'modal' });

const SCREENS: Record<string, Options> = {
  '(tabs)': NO_HEADER,
  index: NO_HEADER,
  login: NO_HEADER,
  verify: NO_HEADER,
  'onboarding/verify': NO_HEADER,
  'activate-invite': titled('Kestrup'),
  'forgot-password': titled('Kestrup'),
  'group-invite': titled('Приглашение'),
  'space-invite': titled('Приглашение'),
  'calls/new': titled('Новый звонок'),
  'channel/join-requests': NO_HEADER,
  'chats/[chatId]': CHAT,
  'chats/archived': NO_HEADER,
  'chats/scheduled': NO_HEADER,
  'chats/secret': NO_HEADER,
  'getstickers/[packId]': NO_HEADER,
  'group/join': titled('Вступление'),
  'miniapp/[bot]': NO_HEADER,
  ...Object.fromEntries(SETTINGS_PAGES.map((page) => [`profile/${page}`, NO_HEADER])),
  'profile/blocked': NO_HEADER,
  'profile/edit-contact': titled('Изменить контакт'),
  'profile/parental-add': NO_HEADER,
  'profile/parental-child': NO_HEADER,
  'profile/ringtone': NO_HEADER,
  'profile/similar-bots': NO_HEADER,
  'profile/u/[username]': NO_HEADER,
  share: { ...modal('Отправить в чат'), animation: 'none' },
  'space/bot-spaces': titled('Пространства бота'),
  'space/groups': NO_HEADER,
};

/** These options apply in narrow windows. In wider ones, the screens are popup cards. */
const POPUP_SCREENS: Record<string, Options> = {
  'channel/access': NO_HEADER,
  'channel/new': NO_HEADER,
  'chats/new-group': modal('Новая группа'),
  'feed-muted': NO_HEADER,
  forward: modal('Переслать'),
  'group/add-member': modal('Добавить участника'),
  'group/details': NO_HEADER,
  'group/edit': NO_HEADER,
  'group/saved': NO_HEADER,
  'group/topic-edit': NO_HEADER,
  'group/topics': NO_HEADER,
  'profile/[userId]': NO_HEADER,
  'space/add-member': modal('Добавить участника'),
  'space/auto-join-groups': modal('Группы по умолчанию'),
  'space/details': NO_HEADER,
  'space/edit': NO_HEADER,
  'stickers/create': NO_HEADER,
  'stickers/pack/[packId]': NO_HEADER,
  'stickers/settings': NO_HEADER,
};

/**
 * The library's header is lower, has an English button label, and on phones would be covered by the call bar.
 */
const DEFAULT_HEADER: Options = {
  header: ({ options: { title = '' } }) => <PhoneScreenHeader title={title} />,
};

type Layout = NonNullable<React.ComponentProps<typeof Stack>['screenLayout']>;

const CHATS_ROUTE = { name: '(tabs)', state: { routes: [{ name: 'chats' }] } };

/** Puts the tabs below a card, which covers them even if the page was loaded at the card's URL. */
function TabsBelow({ navigation }: Pick<Parameters<Layout>[0], 'navigation'>) {
  const state = useNavigationState((stack) => stack);
  const isSignedIn = useAuthStore(({ status }) => status === 'authenticated');
  useEffect(() => {
    if (!isSignedIn || state.routes.some(({ name }) => name === CHATS_ROUTE.name)) return;
    navigation.reset({ ...state, index: state.index + 1, routes: [CHATS_ROUTE, ...state.routes] });
  }, [isSignedIn, state, navigation]);
  return null;
}

const screenLayout: Layout = ({ children, route, options, navigation }) => {
  const Placeholder = options.headerShown === false ? BareScreenPlaceholder : TitledScreenPlaceholder;
  const { chatId } = (route.params ?? {}) as { chatId?: string };
  const isChat = route.name === 'chats/[chatId]';
  const isCard = options.presentation === POPUP.presentation && !isChat;
  // The chat screen itself closes when its chat is hidden, and does not wait for the chat list.
  const screen =
    chatId && !isChat ? (
      <HiddenChatGuard chatId={chatId} Placeholder={Placeholder}>
        {children}
      </HiddenChatGuard>
    ) : (
      children
    );
  return (
    <SuspenseFallbackContext value={route.name === '(tabs)' ? TabPlaceholder : Placeholder}>
      {isCard ? <TabsBelow navigation={navigation} /> : null}
      {renderScreenBoundary({ children: screen })}
    </SuspenseFallbackContext>
  );
};

/** Defines how each route is presented. Routes that are not listed here get a header with their own title. */
export function RouteStack() {
  const { colors } = useTheme();
  const isPopupLayout = useDetailPopupLayout();
  return (
    <Stack
      screenOptions={{ ...DEFAULT_HEADER, contentStyle: { backgroundColor: colors.background } }}
      screenLayout={screenLayout}
    >
      {Object.entries(SCREENS).map(([name, options]) => (
        <Stack.Screen key={name} name={name} options={options} />
      ))}
      {Object.entries(POPUP_SCREENS).map(([name, options]) => (
        <Stack.Screen key={name} name={name} options={isPopupLayout ? POPUP : options} />
      ))}
    </Stack>
  );
}
