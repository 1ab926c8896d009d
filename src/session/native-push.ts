import { isDecoyMode } from '@/core/current-account';
import { startSystemRingtone, stopSystemRingtone } from '@/platform/call-sound';
import { hideOngoingCall, showOngoingCall } from '@/platform/ongoing-call';
import { nativePushModule } from './native-push-module';
import type { NativePushModule, Subscription } from './native-push-module-type';

export interface ReplyTaskData {
  /** The native module's id of the reply. */
  replyId: string;
  conversationId: string;
  text: string;
  /** The message being replied to. */
  messageId?: string;
}

export interface ReadTaskData {
  readId: string;
  conversationId: string;
  messageId?: string;
}

export interface IncomingCallPresentation {
  callId: string;
  conversationId: string;
  callerId: string;
  callerName: string;
  callerAvatarUrl: string | null;
  media: 'AUDIO' | 'VIDEO';
  /** Milliseconds since the epoch. */
  expiresAt: number;
}

export interface NativeIncomingCall {
  callId: string;
  conversationId: string;
  callerId: string;
  callerName: string;
  callerAvatarUrl: string;
  media: 'AUDIO' | 'VIDEO';
  /** Milliseconds since the epoch, or ISO-8601. */
  expiresAt: number | string;
  /** The action already taken: "answer", "decline", "hangup" or "cancelled". */
  action?: string;
}

export interface NativeCallAction {
  callId: string;
  /** "answer", "hangup" or "cancelled"; any other value declines the call. */
  action: string;
}

export interface PendingNativeCall {
  call: NativeIncomingCall;
  action: string;
}

export type CallAudioRoute = 'SPEAKER' | 'EARPIECE' | 'WIRED_HEADSET' | 'BLUETOOTH';

export interface CallAudioRoutes {
  /** Names that are not in `CallAudioRoute` have to be ignored. */
  available: string[];
  selected: string;
  bluetooth: { id: string; name: string; kind: string }[];
  selectedId: string | null;
}

export interface CallRingtones {
  /** "brand", "system", or "custom:" followed by the id. */
  selected: string;
  custom: { id: string; name: string; durationMs: number }[];
}

export interface BackgroundConnectionSettings {
  enabled: boolean;
  restartOnClose: boolean;
  running: boolean;
}

const NO_SUBSCRIPTION: Subscription = { remove() {} };

/** Methods that show real chats outside the app. Behind the decoy PIN they do nothing. */
const BLOCKED_IN_DECOY_MODE = ['presentLocal', 'revealMessage', 'replyFailed', 'presentIncomingCall'];

/**
 * Wraps every method of the native module, with a harmless default if the module or the method is missing.
 */
export function createNativePush(module: NativePushModule | null) {
  const canInvoke = (operation: string) =>
    typeof module?.[operation] === 'function' &&
    !(isDecoyMode() && BLOCKED_IN_DECOY_MODE.includes(operation));
  const invoke = <T>(operation: string, fallback: T, ...values: unknown[]): T =>
    canInvoke(operation) ? (module![operation]!(...values) ?? fallback) : fallback;
  const invokeVoid = (operation: string, ...values: unknown[]): void => {
    invoke(operation, undefined, ...values);
  };
  const invokeAsync = async <T>(operation: string, fallback: T, ...values: unknown[]): Promise<T> =>
    canInvoke(operation) ? ((await module![operation]!(...values)) ?? fallback) : fallback;
  const subscribe = <T>(event: string, listener: (event: T) => void): Subscription =>
    module ? module.addListener(event, listener) : NO_SUBSCRIPTION;
  const withFallback = <T>(fallback: T, attempt: () => T): T => {
    try {
      return attempt();
    } catch {
      return fallback;
    }
  };

  return {
    isNativeMessagePushAvailable: module !== null,
    isCallSessionAvailable: module !== null,
    isNotificationSettingsAvailable: canInvoke('getBackgroundConnectionSettings'),
    /** This platform has no system call kit. The methods for it return nothing. */
    isVoipCallsAvailable: false,

    // Messages, pushes and app state
    presentLocalMessage(values: Record<string, string | number | null | undefined>): Promise<void> {
      const entries = Object.entries(values).filter(([, value]) => value !== null && value !== undefined);
      const texts = Object.fromEntries(entries.map(([key, value]) => [key, String(value)]));
      return invokeAsync('presentLocal', undefined, texts);
    },
    async revealMessage(
      conversationId: string,
      messageId: string,
      text: string | null,
      { senderName, groupTitle }: { senderName?: string | null; groupTitle?: string | null },
    ): Promise<boolean> {
      const values = [conversationId, messageId, text, senderName ?? null, groupTitle ?? null];
      return invokeAsync('revealMessage', false, ...values).catch(() => false);
    },
    hasPresentedMessage: (conversationId: string, messageId: string): boolean =>
      invoke('hasPresentedMessage', false, conversationId, messageId),
    dismissConversation: (conversationId: string) => invokeVoid('dismissConversation', conversationId),
    setActiveConversation: (conversationId: string | null) =>
      invokeVoid('setActiveConversation', conversationId),
    /** Returns true if the module accepted the value. */
    setAppForeground: (active: boolean): boolean => invoke('setAppForeground', true, active),
    isScreenOn: (): boolean => invoke('isScreenOn', true),
    addScreenStateListener: (listener: (on: boolean, unlocked: boolean) => void) =>
      subscribe<{ on: boolean; unlocked: boolean }>('onScreenState', ({ on, unlocked }) =>
        listener(on, unlocked),
      ),
    addMessagePushListener: (listener: () => void) => subscribe('onMessagePush', () => listener()),
    setAppBadge: (count: number) => invokeVoid('setAppBadge', count),
    prefetchAvatar: async (url: string | null) => {
      if (url) await invokeAsync('prefetchAvatar', undefined, url);
    },
    cacheContactPhoto: (userId: string, uri: string | null): Promise<void> =>
      invokeAsync('cacheContactPhoto', undefined, userId, uri),
    vibrateIncoming: () => invokeVoid('vibrateIncoming'),
    getPushPayloadKey: (): string | null =>
      withFallback(null, () => invoke<string | null>('getPushPayloadKey', null)),
    getHmsPushToken: (): Promise<string | null> => invokeAsync<string | null>('getHmsPushTokenAsync', null),

    // Headless tasks, and the replies and reads that the module stored while none could run
    registerReplyTask: (task: string): Promise<void> =>
      invokeAsync('registerReplyTaskAsync', undefined, task),
    replyFinished: (replyId: string) => invokeVoid('replyFinished', replyId),
    replyFailed: (replyId: string, conversationId: string, text: string) =>
      invokeVoid('replyFailed', replyId, conversationId, text),
    consumePendingReplies: (): ReplyTaskData[] => invoke('consumePendingReplies', []),
    registerReadTask: (task: string): Promise<void> => invokeAsync('registerReadTaskAsync', undefined, task),
    readFinished: (readId: string) => invokeVoid('readFinished', readId),
    consumePendingReads: (): ReadTaskData[] => invoke('consumePendingReads', []),
    registerInboxSyncTask: (task: string): Promise<void> =>
      invokeAsync('registerInboxSyncTaskAsync', undefined, task),
    inboxSyncFinished: (syncId: string) => invokeVoid('inboxSyncFinished', syncId),
    registerBackgroundConnectionTask: (task: string): Promise<void> =>
      invokeAsync('registerBackgroundConnectionTaskAsync', undefined, task),

    // Background connection and battery
    getBackgroundConnectionSettings: (): BackgroundConnectionSettings =>
      invoke('getBackgroundConnectionSettings', { enabled: false, restartOnClose: true, running: false }),
    setBackgroundConnectionEnabled: (enabled: boolean): boolean =>
      invoke('setBackgroundConnectionEnabled', false, enabled),
    setRestartOnCloseEnabled: (enabled: boolean) => invokeVoid('setRestartOnCloseEnabled', enabled),
    acquireBackgroundKeepAlive: (): boolean => invoke('acquireBackgroundKeepAlive', false),
    isIgnoringBatteryOptimizations: (): boolean =>
      withFallback(true, () => invoke('isIgnoringBatteryOptimizations', true)),
    openBatteryOptimizationSettings: (): boolean => invoke('openBatteryOptimizationSettings', false),

    // Calls
    /** Returns true if the call is displayed. The user's choice then arrives as a call action. */
    presentIncomingCall: (call: IncomingCallPresentation): boolean =>
      invoke('presentIncomingCall', false, {
        ...call,
        callerAvatarUrl: call.callerAvatarUrl ?? '',
        expiresAt: new Date(call.expiresAt).toISOString(),
      }),
    cancelIncomingCall: (callId: string) => invokeVoid('cancelIncomingCall', callId),
    dismissIncomingCall: () => invokeVoid('dismissIncomingCall'),
    addIncomingCallListener: (listener: (call: NativeIncomingCall) => void) =>
      subscribe('onIncomingCall', listener),
    addCallActionListener: (listener: (action: NativeCallAction) => void) =>
      subscribe('onCallAction', listener),
    consumePendingCall: (): PendingNativeCall | null =>
      invoke<PendingNativeCall | null>('consumePendingCall', null),
    setCallHandledInApp: (callId: string | null) => invokeVoid('setCallHandledInApp', callId),
    startOngoingCall: (callerName: string, isVideo: boolean) =>
      module ? invokeVoid('startOngoingCall', callerName, isVideo) : showOngoingCall(callerName, isVideo),
    stopOngoingCall: () => (module ? invokeVoid('stopOngoingCall') : hideOngoingCall()),
    consumeReturnToCall: (): boolean => invoke('consumeReturnToCall', false),
    canUseFullScreenIntent: (): boolean => invoke('canUseFullScreenIntent', false),
    openFullScreenIntentSettings: (): boolean => invoke('openFullScreenIntentSettings', false),
    startCallRingtone: () => (module ? invokeVoid('startCallRingtone') : startSystemRingtone()),
    stopCallRingtone: () => (module ? invokeVoid('stopCallRingtone') : stopSystemRingtone()),
    shouldVibrateForIncomingCall: (): boolean => invoke('shouldVibrateForIncomingCall', true),
    /** Returns false if the app has to play the tone itself. */
    startCallRingback: (): boolean => invoke('startCallRingback', false),
    stopCallRingback: () => invokeVoid('stopCallRingback'),
    setCallAudioRoute: (route: CallAudioRoute): boolean => invoke('setCallAudioRoute', false, route),
    setCallAudioDevice: (deviceId: string): boolean => invoke('setCallAudioDevice', false, deviceId),
    clearCallAudioRoute: () => invokeVoid('clearCallAudioRoute'),
    watchCallAudioRoutes(listener: (routes: CallAudioRoutes) => void): Subscription | null {
      if (!canInvoke('startCallAudioRouteWatch') || !canInvoke('getCallAudioRoutes')) return null;
      const subscription = subscribe('onCallAudioRoutes', listener);
      if (invoke<boolean | undefined>('startCallAudioRouteWatch', undefined) === false) {
        subscription.remove();
        return null;
      }
      const routes = invoke<CallAudioRoutes | null>('getCallAudioRoutes', null);
      if (routes) listener(routes);
      return {
        remove() {
          subscription.remove();
          invokeVoid('stopCallAudioRouteWatch');
        },
      };
    },
    setCallPictureInPicture(enabled: boolean, microphoneOn = true, cameraOn = true) {
      const values = [enabled, microphoneOn, cameraOn];
      // Older modules reject arguments they do not know.
      for (let count = values.length; count > 0; count--) {
        try {
          invokeVoid('setCallPictureInPicture', ...values.slice(0, count));
          return;
        } catch {}
      }
    },
    /** "hangup" or "camera"; any other value means the microphone. */
    addPipActionListener: (listener: (action: string) => void) =>
      subscribe<{ action: string }>('onPipAction', ({ action }) => listener(action)),
    isInPictureInPicture: (): boolean => invoke('isInPictureInPicture', false),
    exitPictureInPicture: () => withFallback(undefined, () => invokeVoid('exitPictureInPicture')),

    // Ringtones
    getCallRingtones: (): CallRingtones => invoke('getCallRingtones', { selected: 'brand', custom: [] }),
    selectCallRingtone: (ringtone: string) => invokeVoid('selectCallRingtone', ringtone),
    previewCallRingtone: (ringtone: string | null) => invokeVoid('previewCallRingtone', ringtone),
    /** Rejects with a `code`: "TOO_LARGE", "TOO_LONG", "NOT_AUDIO" or "UNREADABLE". */
    async importCallRingtone(uri: string, name: string | null): Promise<{ id: string }> {
      if (!canInvoke('importCallRingtone')) {
        throw Object.assign(new Error('Not supported'), { code: 'UNREADABLE' });
      }
      return module!.importCallRingtone!(uri, name);
    },
    deleteCallRingtone: (id: string) => invokeVoid('deleteCallRingtone', id),

    // A system call kit, which this platform does not have
    getVoipPushToken: (): string | null => null,
    addVoipTokenListener: (_listener: (token: string) => void) => NO_SUBSCRIPTION,
    answerVoipCall: (_callId: string) => {},
    isVoipCallShown: (_callId: string) => false,
    getRingingVoipCall: (): { callId: string } | null => null,
    endRingingCallAfterCancelPush: (_callId: string) => {},
  };
}

export const {
  isNativeMessagePushAvailable,
  isCallSessionAvailable,
  isNotificationSettingsAvailable,
  isVoipCallsAvailable,
  presentLocalMessage,
  revealMessage,
  hasPresentedMessage,
  dismissConversation,
  setActiveConversation,
  setAppForeground,
  isScreenOn,
  addScreenStateListener,
  addMessagePushListener,
  setAppBadge,
  prefetchAvatar,
  cacheContactPhoto,
  vibrateIncoming,
  getPushPayloadKey,
  getHmsPushToken,
  registerReplyTask,
  replyFinished,
  replyFailed,
  consumePendingReplies,
  registerReadTask,
  readFinished,
  consumePendingReads,
  registerInboxSyncTask,
  inboxSyncFinished,
  registerBackgroundConnectionTask,
  getBackgroundConnectionSettings,
  setBackgroundConnectionEnabled,
  setRestartOnCloseEnabled,
  acquireBackgroundKeepAlive,
  isIgnoringBatteryOptimizations,
  openBatteryOptimizationSettings,
  presentIncomingCall,
  cancelIncomingCall,
  dismissIncomingCall,
  addIncomingCallListener,
  addCallActionListener,
  consumePendingCall,
  setCallHandledInApp,
  startOngoingCall,
  stopOngoingCall,
  consumeReturnToCall,
  canUseFullScreenIntent,
  openFullScreenIntentSettings,
  startCallRingtone,
  stopCallRingtone,
  shouldVibrateForIncomingCall,
  startCallRingback,
  stopCallRingback,
  setCallAudioRoute,
  setCallAudioDevice,
  clearCallAudioRoute,
  watchCallAudioRoutes,
  setCallPictureInPicture,
  addPipActionListener,
  isInPictureInPicture,
  exitPictureInPicture,
  getCallRingtones,
  selectCallRingtone,
  previewCallRingtone,
  importCallRingtone,
  deleteCallRingtone,
  getVoipPushToken,
  addVoipTokenListener,
  answerVoipCall,
  isVoipCallShown,
  getRingingVoipCall,
  endRingingCallAfterCancelPush,
} = createNativePush(nativePushModule);
