import { createAccountStore } from '@/core/account-store';
import { asList, asText } from '@/model/contents/values';
import { SecureVaultKeys } from '@/session/secure-vault';
import { decoyAwareVaultEntry } from '@/storage/decoy-aware-files';
import { parseJson } from '@/tools/parse-json';

/** Chats whose links open without confirmation, as chosen by the user on this device. */
const trustedChats = createAccountStore<{ ids: readonly string[] }>(() => ({ ids: [] }), {
  async load({ setState }) {
    const stored = asList(parseJson(await getEntry().read()), Infinity).flatMap((id) => asText(id) ?? []);
    setState(({ ids }) => ({ ids: [...stored, ...ids] }));
  },
});

const getEntry = () => decoyAwareVaultEntry(SecureVaultKeys.trustedLinkChats);

export const isTrustedChat = (conversationId: string) => trustedChats.getState().ids.includes(conversationId);

export function trustChat(conversationId: string) {
  const ids = [...trustedChats.getState().ids, conversationId];
  trustedChats.setState({ ids });
  getEntry()
    .write(JSON.stringify(ids))
    .catch(() => {}); // still applies until the app closes
}
