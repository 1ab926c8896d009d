// biome-ignore lint/correctness/useReactNativePlatformComponents: Android is the only phone platform
import { AppState, PermissionsAndroid } from 'react-native';
import type { Event } from 'react-native-notify-kit';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';

/*
 * In the background, an app can use the microphone only with a foreground service, which shows a
 * notification.
 */

const ID = 'ongoing-call';
/** Created by the build from the icon for all notifications. */
const ICON = 'notification_icon';

const log = createDevLogger('ongoing-call');
const runInQueue = createKeyedQueue();

interface Call {
  name: string;
  isVideo: boolean;
}

let call: Call | null = null;
/** Ends the foreground service; null while it is not running. */
let endService: (() => void) | null = null;
let onPress = () => {};

/** Sets what happens when the user taps the notification to return to the call. */
export function onOngoingCallPress(listener: () => void) {
  onPress = listener;
}

/** Also updates a notification that is already displayed. */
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
  void runInQueue(ID, () => (call ? show(call) : hide())).catch((error) =>
    log('showing or hiding the call notification failed', { error: String(error) }),
  );

AppState.addEventListener('change', (state) => {
  if (state === 'active' && call && !endService) update();
});

let notifyKit: typeof import('react-native-notify-kit') | null = null;

/** Loaded with the first call, so that a build without the module lacks only this notification. */
function loadNotifyKit() {
  if (notifyKit) return notifyKit;
  const kit: typeof import('react-native-notify-kit') = require('react-native-notify-kit');
  const handleEvent = async ({ type, detail }: Event) => {
    if (type === kit.EventType.PRESS && detail.notification?.id === ID) onPress();
  };
  kit.default.onForegroundEvent(handleEvent);
  kit.default.onBackgroundEvent(handleEvent);
  notifyKit = kit;
  return kit;
}

async function show({ name, isVideo }: Call) {
  // The system would kill the whole app if the service started in the background, or without access to the
  // microphone.
  if (AppState.currentState !== 'active') return;
  if (!(await PermissionsAndroid.check(PermissionsAndroid.PERMISSIONS.RECORD_AUDIO!))) return;
  const { default: notifications, AndroidImportance } = loadNotifyKit();
  await notifications.createChannel({ id: ID, name: 'Текущий звонок', importance: AndroidImportance.LOW });
  let endThisService = endService;
  if (!endThisService) {
    const serviceEnd = new Promise<void>((resolve) => {
      endThisService = resolve;
    });
    notifications.registerForegroundService(() => serviceEnd); // the service runs until this promise resolves
  }
  await notifications.displayNotification({
    id: ID,
    title: name,
    body: isVideo ? 'Видеозвонок' : 'Звонок',
    android: { channelId: ID, smallIcon: ICON, asForegroundService: true, ongoing: true, autoCancel: false },
  });
  endService = endThisService; // only now: after an error, returning to the app tries again
}

async function hide() {
  if (!endService) return;
  endService();
  endService = null;
  await loadNotifyKit().default.stopForegroundService();
}
