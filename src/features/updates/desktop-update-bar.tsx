import { useEffect, useState } from 'react';
import { ActivityIndicator, Pressable, Text } from 'react-native';
import { onWindowFocus } from '@/platform/app-state';
import { onNetworkChange } from '@/platform/network';
import { type DesktopShell, getDesktopShell } from '@/session/desktop-shell';
import { isOver } from '@/tools/is-over';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { getServerAppVersion, isHttpsUrl, isNewerVersion } from './app-version';

const CHECK_MS = 60 * 60 * 1000;
const FOCUS_GAP_MS = 5 * 60 * 1000;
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
  const address = useNewerBuild(shell);
  const [progress, setProgress] = useState<number | null>(null);
  const [state, setState] = useState<'offered' | 'installing' | 'failed'>('offered');
  if (!address) return null;

  const install = async () => {
    setState('installing');
    setProgress(null);
    const stopListening = shell.onUpdateProgress(setProgress);
    const wentAhead = await shell.installUpdate(address).catch(() => false);
    stopListening();
    if (!wentAhead) setState('failed'); // otherwise the application restarts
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
  const [address, setAddress] = useState<string | null>(null);
  useEffect(() => {
    let isHere = true;
    let retry: ReturnType<typeof setTimeout> | undefined;
    let checkedAt = 0;
    const ask = async () => {
      clearTimeout(retry);
      try {
        const { version, desktopUrl } = await getServerAppVersion();
        if (isHere && isHttpsUrl(desktopUrl) && isNewerVersion(version, shell.appVersion))
          setAddress(desktopUrl);
      } catch {
        if (isHere) retry = setTimeout(ask, RETRY_MS);
      }
    };
    const check = (leastGap = 0) => {
      if (!isOver(checkedAt, leastGap)) return;
      checkedAt = Date.now();
      void ask();
    };
    check();
    const timer = setInterval(check, CHECK_MS);
    const stops = [
      onWindowFocus(() => check(FOCUS_GAP_MS)),
      onNetworkChange((online) => online && check()),
      shell.onCheckForUpdate?.(() => check()),
    ];
    return () => {
      isHere = false;
      clearInterval(timer);
      clearTimeout(retry);
      for (const stop of stops) stop?.();
    };
  }, [shell]);
  return address;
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
