import type { SqlValue } from '@/platform/sql';
import { isOver } from '@/tools/is-over';
import { getLocalDb } from './local-db';
import { toFlag } from './rows';

/**
 * A single row of small values to remember. Each column has one owner, and only the owner knows the format of
 * its JSON.
 */
interface UiState {
  activeSpaceId: string | null;
  syncContactsEnabled: number;
  frequentContactsHintEnabled: number;
  callsSeenAt: string | null;
  birthdayReminderDismissedAt: string | null;
  phoneReminderDismissedAt: string | null;
  botCards: string | null;
  miniAppConsents: string | null;
  linkPreviews: string | null;
  replyKeyboards: string | null;
  contactSpaces: string | null;
}

const REMINDER_PAUSE_MS = 3 * 24 * 60 * 60 * 1000;

async function readUiState(): Promise<UiState | null> {
  const db = await getLocalDb();
  return db.getFirst<UiState>('SELECT * FROM local_ui_state WHERE id = 1');
}

async function saveColumn(column: keyof UiState, value: SqlValue): Promise<void> {
  const db = await getLocalDb();
  await db.run(
    `INSERT INTO local_ui_state (id, ${column}) VALUES (1, ?)
      ON CONFLICT(id) DO UPDATE SET ${column} = excluded.${column}`,
    [value],
  );
}

const createColumnReader =
  (
    column:
      | 'activeSpaceId'
      | 'callsSeenAt'
      | 'botCards'
      | 'miniAppConsents'
      | 'linkPreviews'
      | 'replyKeyboards'
      | 'contactSpaces',
  ) =>
  async (): Promise<string | null> =>
    (await readUiState())?.[column] ?? null;

export const getSavedActiveSpaceId = createColumnReader('activeSpaceId');
export const saveActiveSpaceId = (id: string) => saveColumn('activeSpaceId', id);

export const getCallsSeenAt = createColumnReader('callsSeenAt');
export const setCallsSeenAt = (time: string) => saveColumn('callsSeenAt', time);

export const getSavedBotCards = createColumnReader('botCards');
export const saveBotCards = (json: string) => saveColumn('botCards', json);

export const getMiniAppConsents = createColumnReader('miniAppConsents');
export const saveMiniAppConsents = (json: string) => saveColumn('miniAppConsents', json);

export const getSavedLinkPreviews = createColumnReader('linkPreviews');
export const saveLinkPreviews = (json: string) => saveColumn('linkPreviews', json);

export const getSavedReplyKeyboards = createColumnReader('replyKeyboards');
export const saveReplyKeyboards = (json: string) => saveColumn('replyKeyboards', json);

export const getSavedContactSpaces = createColumnReader('contactSpaces');
export const saveContactSpaces = (json: string) => saveColumn('contactSpaces', json);

export async function getContactSyncSettings() {
  const state = await readUiState();
  return {
    syncContactsEnabled: state?.syncContactsEnabled !== 0,
    frequentContactsHintEnabled: state?.frequentContactsHintEnabled !== 0,
  };
}
export const setSyncContactsEnabled = (enabled: boolean) =>
  saveColumn('syncContactsEnabled', toFlag(enabled));
export const setFrequentContactsHintEnabled = (enabled: boolean) =>
  saveColumn('frequentContactsHintEnabled', toFlag(enabled));

/** A dismissed reminder comes back after a few days. */
export async function getProfileReminderDismissals() {
  const state = await readUiState();
  const isRecent = (time: string | null | undefined) => !isOver(Date.parse(time ?? ''), REMINDER_PAUSE_MS);
  return {
    birthdayReminderDismissed: isRecent(state?.birthdayReminderDismissedAt),
    phoneReminderDismissed: isRecent(state?.phoneReminderDismissedAt),
  };
}
export const setBirthdayReminderDismissed = () =>
  saveColumn('birthdayReminderDismissedAt', new Date().toISOString());
export const setPhoneReminderDismissed = () =>
  saveColumn('phoneReminderDismissedAt', new Date().toISOString());
