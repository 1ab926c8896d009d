import { useEffect, useState } from 'react';
import { ActivityIndicator, Pressable, Text } from 'react-native';
import { onWindowFocus } from '@/platform/app-state';
import { onNetworkChange } from '@/platform/network';
import { type DesktopShell, getDesktopShell } from '@/session/desktop-shell';
import { isOver } from '@/tools/is-over';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getServerAppVersion, isHttpsUrl, isNewerVersion } from './app-version';

const CHECK_INTERVAL_MS = 60 * 60 * 1000;
const MIN_FOCUS_GAP_MS = 5 * 60 * 1000;
const RETRY_MS = 60_000;

interface DesktopUpdateBarProps {
  /** Distance from the bottom edge of the window. */
  bottom: number;
  left?: number;
}

/** Offers to install a new version of the desktop application. */
export function DesktopUpdateBar(props: DesktopUpdateBarProps) {
  const shell = getDesktopShell();
  return shell?.appVersion ? <ShellUpdateBar shell={shell} {...props} /> : null;
}

function ShellUpdateBar({ shell, bottom, left = 0 }: DesktopUpdateBarProps & { shell: DesktopShell }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const updateUrl = useNewerBuild(shell);
  const [progress, setProgress] = useState<number | null>(null);
  const [state, setState] = useState<'offered' | 'installing' | 'failed'>('offered');
  if (!updateUrl) return null;

  const install = async () => {
    setState('installing');
    setProgress(null);
    const stopListening = shell.onUpdateProgress(setProgress);
    const isStarted = await shell.installUpdate(updateUrl).catch(() => false);
    stopListening();
    if (!isStarted) setState('failed'); // otherwise the application restarts
  };
  const labels = {
    offered: 'Обновить Kestrup',
    installing: progress === null ? 'Загрузка…' : `Загрузка… ${progress}%`,
    failed: 'Не удалось скачать. Повторить',
  };
  return (
    <Pressable
      style={[styles.bar, { bottom, left }]}
      disabled={state === 'installing'}
      onPress={() => void install()}
      accessibilityRole="button"
    >
      {state === 'installing' ? <ActivityIndicator size="small" color={colors.onAccent} /> : null}
      <Text style={styles.label}>{labels[state]}</Text>
    </Pressable>
  );
}

/** Returns the URL of a newer build, or null if there is none. */
function useNewerBuild(shell: DesktopShell): string | null {
  const [updateUrl, setUpdateUrl] = useState<string | null>(null);
  useEffect(() => {
    let isMounted = true;
    let retry: ReturnType<typeof setTimeout> | undefined;
    let checkedAt = 0;
    const fetchVersion = async () => {
      clearTimeout(retry);
      try {
        const { version, desktopUrl } = await getServerAppVersion();
        if (isMounted && isHttpsUrl(desktopUrl) && isNewerVersion(version, shell.appVersion))
          setUpdateUrl(desktopUrl);
      } catch {
        if (isMounted) retry = setTimeout(fetchVersion, RETRY_MS);
      }
    };
    const check = (minInterval = 0) => {
      if (!isOver(checkedAt, minInterval)) return;
      checkedAt = Date.now();
      void fetchVersion();
    };
    check();
    const timer = setInterval(check, CHECK_INTERVAL_MS);
    const unsubscribers = [
      onWindowFocus(() => check(MIN_FOCUS_GAP_MS)),
      onNetworkChange((isOnline) => {
        if (isOnline) check();
      }),
      shell.onCheckForUpdate?.(() => check()),
    ];
    return () => {
      isMounted = false;
      clearInterval(timer);
      clearTimeout(retry);
      for (const stop of unsubscribers) stop?.();
    };
  }, [shell]);
  return updateUrl;
}

const useStyles = makeStyles((colors) => ({
  bar: {
    position: 'absolute',
    right: 0,
    height: 44,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    backgroundColor: colors.accent,
  },
  label: { color: colors.onAccent, fontSize: 15, lineHeight: 20, fontWeight: '600' },
}));
