import { readdirSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setDecoyMode, setOwnUserId } from '@/core/this-account';
import { settings } from '@/settings';

vi.mock('@/crypto/metadata');
vi.mock('@/storage/device-state', () => ({ getLocalDeviceState: async () => ({ deviceId: 'own' }) }));

/** What still leaves the device while the made-up chats are on show, by the function that sends it. */
const OPEN: Record<string, string[]> = {
  'attachments-api createAttachmentSession': ['POST /conversations/id/attachments'],
  'attachments-api getPartUrls': ['GET /attachments/id/part-urls?from=id&to=id'],
  'attachments-api getAttachmentStatus': ['GET /attachments/id/status'],
  'attachments-api completeAttachment': ['POST /attachments/id/complete'],
  'attachments-api abortAttachment': ['POST /attachments/id/abort'],
  'attachments-api deleteStoredAttachment': ['DELETE /attachments/id'],
  'attachments-api forwardAttachment': ['POST /attachments/id/forward'],
  'attachments-api getDownloadUrl': ['GET /attachments/id/download-url'],
  'attachments-api getStreamDownload': ['GET /attachments/id/stream-download'],
  'attachments-api getStreamUpload': ['GET /attachments/id/stream-upload'],
  'attachments-api requestTranscription': ['POST /attachments/id/transcription'],
  'attachments-api getTranscription': ['GET /attachments/id/transcription'],
  'attachments-api getTranscribed': ['POST /attachments/transcriptions/status'],
  'auth-service login': ['POST /auth/prelogin'],
  'auth-service qrLoginCreate': ['POST /auth/qr/create'],
  'auth-service qrLoginStatus': ['POST /auth/qr/status'],
  'auth-service qrLoginConfirm': ['POST /auth/qr/confirm'],
  'auth-service activateInvite': ['POST /auth/prelogin'],
  'auth-service refresh': ['POST /auth/refresh'],
  'auth-service me': ['GET /auth/me'],
  'auth-service changePassword': ['POST /auth/prelogin'],
  'auth-service requestEmailVerification': ['POST /auth/email/request-verification'],
  'auth-service verifyEmail': ['POST /auth/email/verify'],
  'auth-service requestPhoneCall': ['POST /auth/phone/request-call'],
  'auth-service verifyPhone': ['POST /auth/phone/verify'],
  'auth-service requestMyPhoneCall': ['POST /users/me/phone/request-call'],
  'auth-service confirmMyPhone': ['POST /users/me/phone/confirm'],
  'auth-service requestEmailChange': ['POST /users/me/email/request-change'],
  'auth-service confirmEmailChange': ['POST /users/me/email/confirm-change'],
  'auth-service requestPasswordReset': ['POST /auth/password/request-reset'],
  'auth-service resetPassword': ['POST /auth/prelogin'],
  'auth-service revokeDeviceSession': ['DELETE /devices/id'],
  'auth-service revokeThisDeviceSession': ['DELETE /devices/own'],
  'blocks-api getBlockedUsers': ['GET /blocks'],
  'bot-platform-api reportInlineChosen': ['POST /bot-platform/inline/chosen'],
  'contacts-api getContacts': ['GET /contacts'],
  'conversations-api getConversations': ['GET /conversations?archived=id'],
  'conversations-api getSecretConversations': ['GET /conversations?secret=true'],
  'conversations-api getConversationsWithSystem': ['GET /conversations?includeSystem=true'],
  'conversations-api listOpenGroups': ['GET /conversations/open-groups?spaceId=id'],
  'conversations-api createDirectConversation': ['POST /conversations/direct'],
  'conversations-api updateConversationPrefs': ['PATCH /conversations/id/prefs'],
  'conversations-api getUnseenReactionMessageIds': ['GET /conversations/id/reactions/unseen'],
  'conversations-api markConversationReactionsSeen': ['POST /conversations/id/reactions/seen'],
  'conversations-api deleteGroupConversation': ['DELETE /conversations/id'],
  'conversations-api setChannelUsername': ['PATCH /conversations/id/channel-username'],
  'conversations-api getConversationAvatarFull': ['GET /conversations/id/avatar-full'],
  'conversations-api addConversationMember': ['POST /conversations/id/members'],
  'conversations-api removeConversationMember': ['DELETE /conversations/id/members/id'],
  'conversations-api changeConversationMemberRole': ['PATCH /conversations/id/members/id/role'],
  'conversations-api setConversationMemberTag': ['PATCH /conversations/id/members/id/tag'],
  'conversations-api approveJoinRequest': ['POST /conversations/id/join-requests/id/approve'],
  'conversations-api declineJoinRequest': ['POST /conversations/id/join-requests/id/decline'],
  'conversations-api approveAllJoinRequests': ['POST /conversations/id/join-requests/approve-all'],
  'conversations-api pinMessage': ['POST /conversations/id/pin'],
  'conversations-api unpinMessage': ['POST /conversations/id/unpin'],
  'conversations-api unpinAllMessages': ['POST /conversations/id/unpin-all'],
  'gifs-api fetchGifs': ['GET /gifs/search?q=id&pos=id'],
  'link-previews-api fetchLinkPreview': ['GET /link-previews?url=id'],
  'messages-api sendMessage': ['POST /conversations/id/messages'],
  'messages-api getMessages': ['GET /conversations/id/messages'],
  'messages-api getMessageChanges': ['GET /conversations/id/messages/changes'],
  'messages-api getMessage': ['GET /conversations/id/messages/id'],
  'messages-api editMessage': ['PATCH /conversations/id/messages/id'],
  'messages-api deleteMessage': ['DELETE /conversations/id/messages/id'],
  'messages-api setMessageReaction': ['PUT /conversations/id/messages/id/reactions'],
  'messages-api removeMessageReaction': ['DELETE /conversations/id/messages/id/reactions?attachmentId=id'],
  'messages-api ackMessage': ['POST /conversations/id/messages/ack'],
  'messages-api getReadCursors': ['GET /conversations/id/read-cursors'],
  'messages-api createMessageDiscussion': ['POST /conversations/id/messages/id/discussion'],
  'messages-api disableMessageDiscussion': ['DELETE /conversations/id/messages/id/discussion'],
  'messages-api markConversationRead': ['POST /conversations/id/read'],
  'scheduled-api createScheduledMessage': ['POST /conversations/id/scheduled-messages'],
  'scheduled-api listScheduledMessages': ['GET /conversations/id/scheduled-messages'],
  'scheduled-api updateScheduledMessage': ['PATCH /conversations/id/scheduled-messages/id'],
  'scheduled-api cancelScheduledMessage': ['DELETE /conversations/id/scheduled-messages/id'],
  'scheduled-api sendScheduledMessageNow': ['POST /conversations/id/scheduled-messages/id/send-now'],
  'scheduled-api getScheduledSummary': ['GET /scheduled-messages/summary'],
  'spaces-api getSpaces': ['GET /spaces'],
  'spaces-api getSpace': ['GET /spaces/id'],
  'spaces-api updateSpace': ['PATCH /spaces/id'],
  'spaces-api getSpaceAvatarFull': ['GET /spaces/id/avatar-full'],
  'spaces-api getSpaceMembers': ['GET /spaces/id/members'],
  'spaces-api inviteSpaceMember': ['POST /spaces/id/members'],
  'spaces-api removeSpaceMember': ['DELETE /spaces/id/members/id'],
  'spaces-api changeSpaceMemberRole': ['PATCH /spaces/id/members/id/role'],
  'spaces-api setSpaceMemberTag': ['PATCH /spaces/id/members/id/tag'],
  'spaces-api updateMySpaceDisplayName': ['PATCH /spaces/id/members/me/display-name'],
  'spaces-api getBotSpaceIds': ['GET /spaces/bots/id/spaces'],
  'spaces-api deleteSpace': ['DELETE /spaces/id'],
  'spaces-api postSpaceAnnouncement': ['POST /spaces/id/announce'],
  'spaces-api listGroupsForAutoJoinPicker': ['GET /spaces/id/groups'],
  'spaces-api setAutoJoinGroups': ['PATCH /spaces/id/auto-join-groups'],
  'spaces-api updateSpacePrefs': ['PATCH /spaces/id/prefs'],
  'spaces-api reorderSpaces': ['PATCH /spaces/reorder'],
  'stickers-api fetchMyPacks': ['GET /stickers/packs/mine'],
  'stickers-api fetchCatalog': ['GET /stickers/packs/catalog?q=id'],
  'stickers-api fetchPack': ['GET /stickers/packs/id'],
  'stickers-api searchStickers': ['GET /stickers/search?q=id'],
  'stickers-api searchGifStickers': ['GET /gifs/stickers?q=id&pos=id'],
  'stickers-api installPack': ['POST /stickers/packs/id/install'],
  'stickers-api uninstallPack': ['DELETE /stickers/packs/id/install'],
  'stickers-api reorderPacks': ['PUT /stickers/packs/order'],
  'stickers-api createPack': ['POST /stickers/packs'],
  'stickers-api addSticker': ['POST /stickers/packs/id/stickers'],
  'stickers-api deleteSticker': ['DELETE /stickers/id'],
  'stickers-api deletePack': ['DELETE /stickers/packs/id'],
  'stickers-api fetchRecentStickers': ['GET /stickers/recent'],
  'stickers-api putRecentStickers': ['PUT /stickers/recent'],
  'users-api searchUsers': ['GET /users/search?email=id&username=id&name=id'],
  'users-api getSuggestedBotsPage': ['GET /users/suggested-bots?limit=id&offset=id'],
  'users-api getSuggestedBots': ['GET /users/suggested-bots?limit=id&offset=0'],
  'users-api getUserAvatarFull': ['GET /users/id/avatar-full'],
  'users-api requestAccountDeletion': ['POST /users/me/delete/request'],
  'users-api confirmAccountDeletion': ['POST /users/me/delete/confirm'],
};

const ID = '0b3f6c1e-5d0a-4c58-9c7e-3f0a1d2b4c5d';

type Send = () => unknown;

/** All that the modules of this folder export, with ids for arguments. */
async function everyFunction(): Promise<[name: string, send: Send][]> {
  const files = readdirSync(import.meta.dirname).filter((file) => /^[\w-]+\.ts$/.test(file));
  const found = await Promise.all(
    files.map(async (file) => {
      const module = file.slice(0, -3);
      const exported = Object.entries<unknown>(await import(/* @vite-ignore */ `./${module}`));
      const functions = exported.flatMap(([name, value]) =>
        value && typeof value === 'object' ? Object.entries(value) : [[name, value] as const],
      );
      return functions.flatMap(([name, value]): [string, Send][] =>
        typeof value === 'function' ? [[`${module} ${name}`, () => value(...Array(5).fill(ID))]] : [],
      );
    }),
  );
  return found.flat();
}

let sent: string[] = [];

beforeEach(() => {
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    sent.push(`${method} ${url.slice(settings.apiBaseUrl.length).replaceAll(ID, 'id')}`);
    return Response.json({});
  });
  setOwnUserId('anna');
});
afterEach(() => {
  setDecoyMode(false);
  vi.unstubAllGlobals();
});

async function requestsOf(send: Send): Promise<string[]> {
  sent = [];
  await Promise.resolve(send()).catch(() => {}); // the answers hold nothing
  return sent;
}

test('behind the decoy PIN nothing leaves the device but what is on the list', async () => {
  setDecoyMode(true);
  const leaving: typeof OPEN = {};
  for (const [name, send] of await everyFunction()) {
    const requests = await requestsOf(send);
    if (requests.length > 0) leaving[name] = requests;
  }
  expect(leaving).toEqual(OPEN);
});
