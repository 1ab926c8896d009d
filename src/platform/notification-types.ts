export type NotificationData = Record<string, unknown>;

export interface NotificationContent {
  title: string;
  body: string;
  data?: NotificationData;
  /** A registered category, which gives the notification its actions. */
  category?: string;
}

/** A tap on a notification or on one of its actions. */
export interface NotificationInteraction {
  notificationId: string;
  /** The action's name; null for a tap on the notification itself. */
  action: string | null;
  text: string | null;
  data: NotificationData;
}

export interface ReplyCategory {
  id: string;
  action: string;
  buttonTitle: string;
  placeholder: string;
  submitTitle: string;
}

export interface NotificationChannel {
  id: string;
  name: string;
  vibration: number[];
}

export type NotificationPermission = 'granted' | 'denied' | 'undetermined';
