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

/** Card over the current screen, in windows with enough room. */
const POPUP: Options = {
  presentation: 'transparentModal',
  animation: 'fade',
  headerShown: false,
  contentStyle: { backgroundColor: 'transparent' },
};

/** The chat animates itself in and out. */
const CHAT: Options = { ...POPUP, animation: 'none' };

const BARE: Options = { headerShown: false };
const titled = (title: string): Options => ({ title });
const modal = (title: string): Options => ({ title, presentation: 'modal' });

const SCREENS: Record<string, Options> = {
  '(tabs)': BARE,
  index: BARE,
  login: BARE,
  verify: BARE,
  'onboarding/verify': BARE,
  'activate-invite': titled('Kestrup'),
  'forgot-password': titled('Kestrup'),
  'group-invite': titled('Приглашение'),
  'space-invite': titled('Приглашение'),
  'calls/new': titled('Новый звонок'),
  'channel/join-requests': BARE,
  'chats/[chatId]': CHAT,
  'chats/archived': BARE,
  'chats/scheduled': BARE,
  'chats/secret': BARE,
  'getstickers/[packId]': BARE,
  'group/join': titled('Вступление'),
  'miniapp/[bot]': BARE,
  ...Object.fromEntries(SETTINGS_PAGES.map((page) => [`profile/${page}`, BARE])),
  'profile/blocked': BARE,
  'profile/edit-contact': titled('Изменить контакт'),
  'profile/parental-add': BARE,
  'profile/parental-child': BARE,
  'profile/ringtone': BARE,
  'profile/similar-bots': BARE,
  'profile/u/[username]': BARE,
  share: { ...modal('Отправить в чат'), animation: 'none' },
  'space/bot-spaces': titled('Пространства бота'),
  'space/groups': BARE,
};

/** Presented as above in narrow windows, as popup cards in wider ones. */
const POPUP_SCREENS: Record<string, Options> = {
  'channel/access': BARE,
  'channel/new': BARE,
  'chats/new-group': modal('Новая группа'),
  'feed-muted': BARE,
  forward: modal('Переслать'),
  'group/add-member': modal('Добавить участника'),
  'group/details': BARE,
  'group/edit': BARE,
  'group/saved': BARE,
  'group/topic-edit': BARE,
  'group/topics': BARE,
  'profile/[userId]': BARE,
  'space/add-member': modal('Добавить участника'),
  'space/auto-join-groups': modal('Группы по умолчанию'),
  'space/details': BARE,
  'space/edit': BARE,
  'stickers/create': BARE,
  'stickers/pack/[packId]': BARE,
  'stickers/settings': BARE,
};

/**
 * The library's header is lower, has an English button label, and on phones would be covered by the call bar.
 */
const OUR_HEADER: Options = {
  header: ({ options: { title = '' } }) => <PhoneScreenHeader title={title} />,
};

type Layout = NonNullable<React.ComponentProps<typeof Stack>['screenLayout']>;

const CHATS = { name: '(tabs)', state: { routes: [{ name: 'chats' }] } };

/** Puts the tabs below a card, which covers them even if the page was loaded at the card's URL. */
function TabsBelow({ navigation }: Pick<Parameters<Layout>[0], 'navigation'>) {
  const state = useNavigationState((stack) => stack);
  const signedIn = useAuthStore(({ status }) => status === 'authenticated');
  useEffect(() => {
    if (!signedIn || state.routes.some(({ name }) => name === CHATS.name)) return;
    navigation.reset({ ...state, index: state.index + 1, routes: [CHATS, ...state.routes] });
  }, [signedIn, state, navigation]);
  return null;
}

const layout: Layout = ({ children, route, options, navigation }) => {
  const onItsWay = options.headerShown === false ? BareScreenPlaceholder : TitledScreenPlaceholder;
  const { chatId } = (route.params ?? {}) as { chatId?: string };
  const isChat = route.name === 'chats/[chatId]';
  const isCard = options.presentation === POPUP.presentation && !isChat;
  // The chat screen itself closes when its chat is hidden, and does not wait for the chat list.
  const screen =
    chatId && !isChat ? (
      <HiddenChatGuard chatId={chatId} Meanwhile={onItsWay}>
        {children}
      </HiddenChatGuard>
    ) : (
      children
    );
  return (
    <SuspenseFallbackContext value={route.name === '(tabs)' ? TabPlaceholder : onItsWay}>
      {isCard ? <TabsBelow navigation={navigation} /> : null}
      {renderScreenBoundary({ children: screen })}
    </SuspenseFallbackContext>
  );
};

/** Defines how each route is presented. Routes that are not listed here get a header with their own title. */
export function RouteStack() {
  const { colors } = useTheme();
  const popups = useDetailPopupLayout();
  return (
    <Stack
      screenOptions={{ ...OUR_HEADER, contentStyle: { backgroundColor: colors.background } }}
      screenLayout={layout}
    >
      {Object.entries(SCREENS).map(([name, options]) => (
        <Stack.Screen key={name} name={name} options={options} />
      ))}
      {Object.entries(POPUP_SCREENS).map(([name, options]) => (
        <Stack.Screen key={name} name={name} options={popups ? POPUP : options} />
      ))}
    </Stack>
  );
}
