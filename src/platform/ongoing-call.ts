// biome-ignore lint/correctness/useReactNativePlatformComponents: the phones are Android's
import { AppState, PermissionsAndroid } from 'react-native';
import type { Event } from 'react-native-notify-kit';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';

/*
 * In the background an app keeps the microphone only with a service that shows itself in a notification.
 */

const ID = 'ongoing-call';
/** Made by the build from the icon of all notifications. */
const ICON = 'notification_icon';

const log = createDevLogger('ongoing-call');
const inTurn = createKeyedQueue();

interface Call {
  name: string;
  isVideo: boolean;
}

let call: Call | null = null;
/** While the service runs: lets it end. */
let end: (() => void) | null = null;
let tellPress = () => {};

/** Pressed to come back to the call. */
export function onOngoingCallPress(listener: () => void) {
  tellPress = listener;
}

/** Also changes what is shown already. */
export function showOngoingCall(name: string, isVideo: boolean) {
  call = { name, isVideo };
  update();
}

export function hideOngoingCall() {
  if (!call) return;
  call = null;
  update();
}

const update = () =>
  void inTurn(ID, () => (call ? show(call) : hide())).catch((error) =>
    log('the call goes on without its notification', { error: String(error) }),
  );

AppState.addEventListener('change', (state) => {
  if (state === 'active' && call && !end) update();
});

let loaded: typeof import('react-native-notify-kit') | null = null;

/** With the first call: in a build without it, only this fails. */
function notifyKit() {
  if (loaded) return loaded;
  const kit: typeof import('react-native-notify-kit') = require('react-native-notify-kit');
  const hear = async ({ type, detail }: Event) => {
    if (type === kit.EventType.PRESS && detail.notification?.id === ID) tellPress();
  };
  kit.default.onForegroundEvent(hear);
  kit.default.onBackgroundEvent(hear);
  loaded = kit;
  return kit;
}

async function show({ name, isVideo }: Call) {
  // The system would end the whole app for a service that begins without these two.
  if (AppState.currentState !== 'active') return;
  if (!(await PermissionsAndroid.check(PermissionsAndroid.PERMISSIONS.RECORD_AUDIO!))) return;
  const { default: notifications, AndroidImportance } = notifyKit();
  await notifications.createChannel({ id: ID, name: 'Текущий звонок', importance: AndroidImportance.LOW });
  let letEnd = end;
  if (!letEnd) {
    const isOver = new Promise<void>((resolve) => {
      letEnd = resolve;
    });
    notifications.registerForegroundService(() => isOver); // the service lives as long as this
  }
  await notifications.displayNotification({
    id: ID,
    title: name,
    body: isVideo ? 'Видеозвонок' : 'Звонок',
    android: { channelId: ID, smallIcon: ICON, asForegroundService: true, ongoing: true, autoCancel: false },
  });
  end = letEnd;
}

async function hide() {
  if (!end) return;
  end();
  end = null;
  await notifyKit().default.stopForegroundService();
}
