/** Controls which of the user's devices show which spaces. Changes are confirmed with an emailed code. */
import { parseAll, parseOne } from '@/model/parsers/parser';
import { parseEmailCodeRequest, parseVisibilityEntry } from '@/model/parsers/spaces';
import type { EmailCodeRequest, SpaceVisibilityChange, SpaceVisibilityEntry } from '@/model/types/spaces';
import { AUTH, apiClient } from '@/session/api-client';
import { type DeviceSession, getThisDeviceId, listDeviceSessions } from './auth-service';

export interface SpaceVisibilityDevice extends DeviceSession, Omit<SpaceVisibilityEntry, 'deviceId'> {
  isCurrent: boolean;
}

export interface SpaceVisibilityOverview {
  /** The address that receives the codes, as formatted by the server. */
  email?: string;
  hasCodeWord: boolean;
  /** This device currently shows the spaces that are hidden on it. */
  revealed: boolean;
  /** In the order of the device sessions. */
  devices: SpaceVisibilityDevice[];
}

export async function getSpaceVisibility(): Promise<SpaceVisibilityOverview> {
  const [sessions, response, thisDeviceId] = await Promise.all([
    listDeviceSessions(),
    apiClient.get<Record<string, unknown>>('/spaces/visibility', AUTH),
    getThisDeviceId(),
  ]);
  const entries = new Map(
    parseAll(response.devices, parseVisibilityEntry).map(({ deviceId, ...entry }) => [deviceId, entry]),
  );
  return {
    email: typeof response.email === 'string' ? response.email : undefined,
    hasCodeWord: response.hasCodeWord === true,
    revealed: response.revealed === true,
    devices: sessions.map((session) => ({
      ...session,
      ...(entries.get(session.id) ?? { hiddenSpaceIds: [], hasOtherVisibleSpaces: false }),
      isCurrent: session.isCurrent ?? session.id === thisDeviceId,
    })),
  };
}

async function requestCode(path: string, body?: object): Promise<EmailCodeRequest> {
  return parseOne(await apiClient.post(path, body, AUTH), parseEmailCodeRequest);
}

export const requestSpaceVisibilityCode = (devices: SpaceVisibilityChange[]) =>
  requestCode('/spaces/visibility/request-code', { devices });

export const requestSpaceCodeWordCode = () => requestCode('/spaces/visibility/code-word/request-code');

export const requestHiddenChatsPhraseCode = () => requestCode('/spaces/visibility/hidden-chats/request-code');

/** Applies the requested change: the new visibility or the new code word. */
export async function confirmSpaceVisibility(
  requestId: string,
  code: string,
  codeWord?: string,
): Promise<void> {
  const body = { requestId, code, ...(codeWord ? { codeWord } : {}) };
  await apiClient.post('/spaces/visibility/confirm', body, AUTH);
}
