import { isDecoyMode } from '@/core/current-account';
import { endRingtone, playRingtone } from '@/platform/call-sound';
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

const SILENT: Subscription = { remove() {} };

/** Methods that show real chats outside the app. Behind the decoy PIN they do nothing. */
const TELLING = ['presentLocal', 'revealMessage', 'replyFailed', 'presentIncomingCall'];

/** Every method of the native module, with a harmless default if the module or the method is missing. */
export function createNativePush(module: NativePushModule | null) {
  const offers = (operation: string) =>
    typeof module?.[operation] === 'function' && !(isDecoyMode() && TELLING.includes(operation));
  const ask = <T>(operation: string, absent: T, ...values: unknown[]): T =>
    offers(operation) ? (module![operation]!(...values) ?? absent) : absent;
  const tell = (operation: string, ...values: unknown[]): void => {
    ask(operation, undefined, ...values);
  };
  const request = async <T>(operation: string, absent: T, ...values: unknown[]): Promise<T> =>
    offers(operation) ? ((await module![operation]!(...values)) ?? absent) : absent;
  const listen = <T>(event: string, listener: (event: T) => void): Subscription =>
    module ? module.addListener(event, listener) : SILENT;
  const orElse = <T>(absent: T, attempt: () => T): T => {
    try {
      return attempt();
    } catch {
      return absent;
    }
  };

  return {
    isNativeMessagePushAvailable: module !== null,
    isCallSessionAvailable: module !== null,
    isNotificationSettingsAvailable: offers('getBackgroundConnectionSettings'),
    /** This platform has no system call kit. The methods for it return nothing. */
    isVoipCallsAvailable: false,

    // Messages, pushes and app state
    presentLocalMessage(values: Record<string, string | number | null | undefined>): Promise<void> {
      const given = Object.entries(values).filter(([, value]) => value !== null && value !== undefined);
      const texts = Object.fromEntries(given.map(([key, value]) => [key, String(value)]));
      return request('presentLocal', undefined, texts);
    },
    async revealMessage(
      conversationId: string,
      messageId: string,
      text: string | null,
      { senderName, groupTitle }: { senderName?: string | null; groupTitle?: string | null },
    ): Promise<boolean> {
      const values = [conversationId, messageId, text, senderName ?? null, groupTitle ?? null];
      return request('revealMessage', false, ...values).catch(() => false);
    },
    hasPresentedMessage: (conversationId: string, messageId: string): boolean =>
      ask('hasPresentedMessage', false, conversationId, messageId),
    dismissConversation: (conversationId: string) => tell('dismissConversation', conversationId),
    setActiveConversation: (conversationId: string | null) => tell('setActiveConversation', conversationId),
    /** Returns true if the module accepted the value. */
    setAppForeground: (active: boolean): boolean => ask('setAppForeground', true, active),
    isScreenOn: (): boolean => ask('isScreenOn', true),
    addScreenStateListener: (listener: (on: boolean, unlocked: boolean) => void) =>
      listen<{ on: boolean; unlocked: boolean }>('onScreenState', ({ on, unlocked }) =>
        listener(on, unlocked),
      ),
    addMessagePushListener: (listener: () => void) => listen('onMessagePush', () => listener()),
    setAppBadge: (count: number) => tell('setAppBadge', count),
    prefetchAvatar: async (url: string | null) => {
      if (url) await request('prefetchAvatar', undefined, url);
    },
    cacheContactPhoto: (userId: string, uri: string | null): Promise<void> =>
      request('cacheContactPhoto', undefined, userId, uri),
    vibrateIncoming: () => tell('vibrateIncoming'),
    getPushPayloadKey: (): string | null => orElse(null, () => ask<string | null>('getPushPayloadKey', null)),
    getHmsPushToken: (): Promise<string | null> => request<string | null>('getHmsPushTokenAsync', null),

    // Headless tasks, and what the module kept while none could run
    registerReplyTask: (task: string): Promise<void> => request('registerReplyTaskAsync', undefined, task),
    replyFinished: (replyId: string) => tell('replyFinished', replyId),
    replyFailed: (replyId: string, conversationId: string, text: string) =>
      tell('replyFailed', replyId, conversationId, text),
    consumePendingReplies: (): ReplyTaskData[] => ask('consumePendingReplies', []),
    registerReadTask: (task: string): Promise<void> => request('registerReadTaskAsync', undefined, task),
    readFinished: (readId: string) => tell('readFinished', readId),
    consumePendingReads: (): ReadTaskData[] => ask('consumePendingReads', []),
    registerInboxSyncTask: (task: string): Promise<void> =>
      request('registerInboxSyncTaskAsync', undefined, task),
    inboxSyncFinished: (syncId: string) => tell('inboxSyncFinished', syncId),
    registerBackgroundConnectionTask: (task: string): Promise<void> =>
      request('registerBackgroundConnectionTaskAsync', undefined, task),

    // Background connection and battery
    getBackgroundConnectionSettings: (): BackgroundConnectionSettings =>
      ask('getBackgroundConnectionSettings', { enabled: false, restartOnClose: true, running: false }),
    setBackgroundConnectionEnabled: (enabled: boolean): boolean =>
      ask('setBackgroundConnectionEnabled', false, enabled),
    setRestartOnCloseEnabled: (enabled: boolean) => tell('setRestartOnCloseEnabled', enabled),
    acquireBackgroundKeepAlive: (): boolean => ask('acquireBackgroundKeepAlive', false),
    isIgnoringBatteryOptimizations: (): boolean =>
      orElse(true, () => ask('isIgnoringBatteryOptimizations', true)),
    openBatteryOptimizationSettings: (): boolean => ask('openBatteryOptimizationSettings', false),

    // Calls
    /** Returns true if the call is displayed. The user's choice then arrives as a call action. */
    presentIncomingCall: (call: IncomingCallPresentation): boolean =>
      ask('presentIncomingCall', false, {
        ...call,
        callerAvatarUrl: call.callerAvatarUrl ?? '',
        expiresAt: new Date(call.expiresAt).toISOString(),
      }),
    cancelIncomingCall: (callId: string) => tell('cancelIncomingCall', callId),
    dismissIncomingCall: () => tell('dismissIncomingCall'),
    addIncomingCallListener: (listener: (call: NativeIncomingCall) => void) =>
      listen('onIncomingCall', listener),
    addCallActionListener: (listener: (action: NativeCallAction) => void) => listen('onCallAction', listener),
    consumePendingCall: (): PendingNativeCall | null =>
      ask<PendingNativeCall | null>('consumePendingCall', null),
    setCallHandledInApp: (callId: string | null) => tell('setCallHandledInApp', callId),
    startOngoingCall: (callerName: string, isVideo: boolean) =>
      module ? tell('startOngoingCall', callerName, isVideo) : showOngoingCall(callerName, isVideo),
    stopOngoingCall: () => (module ? tell('stopOngoingCall') : hideOngoingCall()),
    consumeReturnToCall: (): boolean => ask('consumeReturnToCall', false),
    canUseFullScreenIntent: (): boolean => ask('canUseFullScreenIntent', false),
    openFullScreenIntentSettings: (): boolean => ask('openFullScreenIntentSettings', false),
    startCallRingtone: () => (module ? tell('startCallRingtone') : playRingtone()),
    stopCallRingtone: () => (module ? tell('stopCallRingtone') : endRingtone()),
    shouldVibrateForIncomingCall: (): boolean => ask('shouldVibrateForIncomingCall', true),
    /** Returns false if the app has to play the tone itself. */
    startCallRingback: (): boolean => ask('startCallRingback', false),
    stopCallRingback: () => tell('stopCallRingback'),
    setCallAudioRoute: (route: CallAudioRoute): boolean => ask('setCallAudioRoute', false, route),
    setCallAudioDevice: (deviceId: string): boolean => ask('setCallAudioDevice', false, deviceId),
    clearCallAudioRoute: () => tell('clearCallAudioRoute'),
    watchCallAudioRoutes(listener: (routes: CallAudioRoutes) => void): Subscription | null {
      if (!offers('startCallAudioRouteWatch') || !offers('getCallAudioRoutes')) return null;
      const subscription = listen('onCallAudioRoutes', listener);
      if (ask<boolean | undefined>('startCallAudioRouteWatch', undefined) === false) {
        subscription.remove();
        return null;
      }
      const routes = ask<CallAudioRoutes | null>('getCallAudioRoutes', null);
      if (routes) listener(routes);
      return {
        remove() {
          subscription.remove();
          tell('stopCallAudioRouteWatch');
        },
      };
    },
    setCallPictureInPicture(enabled: boolean, microphoneOn = true, cameraOn = true) {
      const values = [enabled, microphoneOn, cameraOn];
      // Older modules reject arguments they do not know.
      for (let count = values.length; count > 0; count--) {
        try {
          tell('setCallPictureInPicture', ...values.slice(0, count));
          return;
        } catch {}
      }
    },
    /** "hangup" or "camera"; any other value means the microphone. */
    addPipActionListener: (listener: (action: string) => void) =>
      listen<{ action: string }>('onPipAction', ({ action }) => listener(action)),
    isInPictureInPicture: (): boolean => ask('isInPictureInPicture', false),
    exitPictureInPicture: () => orElse(undefined, () => tell('exitPictureInPicture')),

    // Ringtones
    getCallRingtones: (): CallRingtones => ask('getCallRingtones', { selected: 'brand', custom: [] }),
    selectCallRingtone: (ringtone: string) => tell('selectCallRingtone', ringtone),
    previewCallRingtone: (ringtone: string | null) => tell('previewCallRingtone', ringtone),
    /** Rejects with a `code`: "TOO_LARGE", "TOO_LONG", "NOT_AUDIO" or "UNREADABLE". */
    async importCallRingtone(uri: string, name: string | null): Promise<{ id: string }> {
      if (!offers('importCallRingtone')) {
        throw Object.assign(new Error('Not supported'), { code: 'UNREADABLE' });
      }
      return module!.importCallRingtone!(uri, name);
    },
    deleteCallRingtone: (id: string) => tell('deleteCallRingtone', id),

    // A system call kit, which this platform does not have
    getVoipPushToken: (): string | null => null,
    addVoipTokenListener: (_listener: (token: string) => void) => SILENT,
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
