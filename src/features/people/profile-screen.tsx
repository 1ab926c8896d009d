import Feather from '@expo/vector-icons/Feather';
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, Pressable, ScrollView, Text, View } from 'react-native';
import { confirmSignOut } from '@/features/auth/confirm-sign-out';
import { openInfoPage } from '@/features/auth/info-pages';
import { getDisplayName } from '@/model/people';
import { platformKind } from '@/platform/device-info';
import { openAppSettings, openUrl } from '@/platform/links';
import { getNotificationPermission } from '@/platform/notifications';
import { isNotificationSettingsAvailable, openFullScreenIntentSettings } from '@/session/native-push';
import { settings } from '@/settings';
import { appAlert } from '@/store/alert-store';
import { useAuthStore } from '@/store/auth-store';
import { Card } from '@/ui/cards';
import { QrGlyph } from '@/ui/glyphs';
import { HeaderButton, TabScreenHeader } from '@/ui/screen-header';
import { SettingsRow, type SettingsRowProps } from '@/ui/settings-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { SETTINGS_PAGES, useWideLayout, useWidePaneStore, type WidePageId } from '@/ui/wide-layout';
import { IssuesSheet } from './issues-sheet';
import { OwnAvatar } from './own-avatar';
import { formatQrHandle, ShareQr } from './qr/share-qr';
import { type ImportantIssue, useImportantIssues } from './use-important-issues';
import { useParentalStatus } from './use-parental-status';

interface SettingsEntry {
  icon: SettingsRowProps['icon'];
  color: string;
  title: string;
  subtitle: string;
  isShown?: boolean;
}

const SETTINGS: Record<WidePageId, SettingsEntry> = {
  account: {
    icon: 'user',
    color: '#3D9BF5',
    title: 'Аккаунт',
    subtitle: 'Никнейм, email, удаление аккаунта',
  },
  devices: {
    icon: 'smartphone',
    color: '#F08A24',
    title: 'Устройства',
    subtitle: 'Управление активными сеансами',
  },
  storage: {
    icon: 'hard-drive',
    color: '#5A6472',
    title: 'Память устройства',
    subtitle: 'Кэш медиа, очистка и ограничения',
  },
  notifications: {
    icon: 'bell',
    color: '#E8743B',
    title: 'Уведомления',
    subtitle: 'Звуки, звонки, надёжность доставки',
    isShown: isNotificationSettingsAvailable,
  },
  spaces: {
    icon: 'layers',
    color: '#8E6CEF',
    title: 'Пространства',
    subtitle: 'Создание, участники, порядок',
  },
  security: {
    icon: 'lock',
    color: '#2FB56A',
    title: 'Безопасность',
    subtitle: 'Пароль, PIN-код, биометрия',
  },
  privacy: {
    icon: 'eye-off',
    color: '#E2574C',
    title: 'Конфиденциальность',
    subtitle: 'Время захода, кто может писать и звонить',
  },
  secretaries: {
    icon: 'cpu',
    color: '#1FA7A0',
    title: 'Ассистенты',
    subtitle: 'Бот-ассистент отвечает в чатах за Вас',
  },
  parental: {
    icon: 'shield',
    color: '#3FA66B',
    title: 'Родительский контроль',
    subtitle: 'Дети, ограничения, запросы',
  },
  appearance: {
    icon: 'sliders',
    color: '#D65A9E',
    title: 'Интерфейс',
    subtitle: 'Тема, фон чата, свайп для ответа',
  },
};

/** The user's own profile page, which leads to the settings. */
export function ProfileScreen() {
  const styles = useStyles();
  const { colors } = useTheme();
  const user = useAuthStore((state) => state.user);
  const openPage = useOpenPage();
  const [showsQr, setShowsQr] = useState(false);
  const { isChild, hasParentalPage } = useParentalStatus();
  if (!user) {
    return (
      <View style={styles.screen}>
        <TabScreenHeader title="Профиль" />
        <ActivityIndicator color={colors.accent} />
      </View>
    );
  }
  const { username } = user;
  return (
    <View style={styles.screen}>
      <TabScreenHeader
        title="Профиль"
        right={
          username ? (
            <HeaderButton icon={QrGlyph} label="QR-код профиля" onPress={() => setShowsQr(true)} />
          ) : null
        }
      />
      {username && showsQr ? (
        <ShareQr
          link={`${settings.shortLinkSite}/@${username}`}
          label={formatQrHandle(username)}
          onClose={() => setShowsQr(false)}
        />
      ) : null}
      <ScrollView contentContainerStyle={styles.column}>
        <View style={styles.person}>
          <OwnAvatar user={user} />
          <Text style={styles.name}>{getDisplayName(user)}</Text>
          <Text style={styles.contact}>
            {[user.email, username && `@${username}`].filter(Boolean).join(', ')}
          </Text>
          {isChild ? (
            <View style={styles.badge}>
              <Feather name="shield" size={14} color={colors.accent} />
              <Text style={styles.badgeText}>Под родительским контролем</Text>
            </View>
          ) : null}
        </View>
        <ImportantCard openPage={openPage} />
        <Card divided>
          {SETTINGS_PAGES.map((page) => {
            const { icon, color, title, subtitle, isShown = true } = SETTINGS[page];
            const isParental = page === 'parental';
            if (!isShown || (isParental && !hasParentalPage)) return null;
            return (
              <SettingsRow
                key={page}
                chevron
                icon={icon}
                iconBackground={color}
                title={title}
                subtitle={isParental && isChild ? 'Ваши родители и ограничения' : subtitle}
                onPress={() => openPage(page)}
              />
            );
          })}
        </Card>
        <Text style={styles.section} accessibilityRole="header">
          Помощь
        </Text>
        <HelpCard />
        <Pressable accessibilityRole="button" style={styles.signOut} onPress={confirmSignOut}>
          <Feather name="log-out" size={18} color={colors.danger} />
          <Text style={styles.signOutText}>Выйти</Text>
        </Pressable>
      </ScrollView>
    </View>
  );
}

/** Opens a page in the pane beside this tab if there is one, otherwise as a screen. */
function useOpenPage() {
  const isWide = useWideLayout();
  const router = useRouter();
  return (page: WidePageId) => {
    if (isWide) useWidePaneStore.getState().openPage(page);
    else router.push(`/profile/${page}`);
  };
}

async function allowNotifications() {
  await openAppSettings().catch(() => {});
  // A browser does not ask again once permission was denied.
  if (platformKind === 'web' && (await getNotificationPermission()) === 'denied') {
    appAlert('Уведомления запрещены', 'Разрешите их для этого сайта в настройках браузера.');
  }
}

function ImportantCard({ openPage }: { openPage(page: WidePageId): void }) {
  const { colors } = useTheme();
  const [checkCount, setCheckCount] = useState(0);
  const issues = useImportantIssues(checkCount);
  const [isChoosing, setChoosing] = useState(false);
  const [firstIssue] = issues;
  if (!firstIssue) return null;

  const resolveIssue = (issue: ImportantIssue) => {
    setChoosing(false);
    if (issue.kind === 'notifications') void allowNotifications().then(() => setCheckCount(checkCount + 1));
    else if (issue.kind === 'callScreen') void openFullScreenIntentSettings();
    else openPage('account');
  };
  const openIssues = () => {
    if (issues.length === 1) resolveIssue(firstIssue);
    else setChoosing(true);
  };
  return (
    <Card invalid>
      <SettingsRow
        chevron
        icon="alert-triangle"
        iconBackground="#F5A623"
        title="Важное"
        titleColor={colors.danger}
        subtitle={issues.map(({ title }) => title).join(' · ')}
        onPress={openIssues}
      />
      <IssuesSheet
        visible={isChoosing}
        issues={issues}
        onChoose={resolveIssue}
        onClose={() => setChoosing(false)}
      />
    </Card>
  );
}

function HelpCard() {
  const router = useRouter();
  const openNews = () =>
    router.push({ pathname: '/profile/u/[username]', params: { username: settings.newsChannelUsername } });
  const writeToSupport = () => openUrl(`mailto:${settings.supportEmailAddress}`).catch(() => {});
  return (
    <Card divided>
      <SettingsRow
        chevron
        icon="help-circle"
        iconBackground="#8E6CEF"
        title="Задать вопрос"
        subtitle="Написать в поддержку на почту"
        onPress={writeToSupport}
      />
      {settings.newsChannelUsername ? (
        <SettingsRow
          chevron
          icon="volume-2"
          iconBackground="#3D9BF5"
          title="Канал Kestrup"
          subtitle="Новости и обновления приложения"
          onPress={openNews}
        />
      ) : null}
      <SettingsRow
        chevron
        icon="book-open"
        iconBackground="#5A6472"
        title="Вопросы и ответы"
        subtitle="Частые вопросы о приложении"
        onPress={() => openInfoPage('faq.html')}
      />
    </Card>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 14, padding: 16, paddingBottom: 40 },
  person: { alignItems: 'center', gap: 6, paddingVertical: 8 },
  name: { marginTop: 6, color: colors.text, fontSize: 20, fontWeight: '700', textAlign: 'center' },
  badge: { flexDirection: 'row', alignItems: 'center', gap: 6, marginTop: 2 },
  badgeText: { color: colors.accent, fontSize: 13, fontWeight: '600' },
  contact: { color: colors.textSecondary, fontSize: 14, textAlign: 'center' },
  section: { marginTop: 6, marginLeft: 4, color: colors.textSecondary, fontSize: 13, fontWeight: '600' },
  signOut: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    minHeight: 48,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: colors.danger,
  },
  signOutText: { color: colors.danger, fontSize: 16, fontWeight: '600' },
}));
