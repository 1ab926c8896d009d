/**
 * Modules that must receive server events from the first one on. They load with the app: the code of the
 * screens that show their data loads later than the connection opens.
 */
import '@/crypto/account-key';
import '@/crypto/chat-keys';
import '@/crypto/writing-keys';
import '@/features/calls/call-service';
import '@/features/media/playback/deleted-songs';
import '@/messaging/inbox-sync';
import '@/session/call-events';
import '@/session/realtime';
import '@/store/attachment-transfer-store';
import '@/store/auth-store';
import '@/store/blocked-users-store';
import '@/store/bot-draft-store';
import '@/store/calls-store';
import '@/store/contacts-store';
import '@/store/conversation-list-store';
import '@/store/device-contacts-store';
import '@/store/group-topics-store';
import '@/store/message-store';
import '@/store/presence-gap-store';
import '@/store/presence-store';
import '@/store/scheduled-store';
import '@/store/spaces-store';
import '@/store/transcription-store';
import '@/store/typing-store';
