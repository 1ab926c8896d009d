import { ownUserId } from '@/core/current-account';
import { lazyComponent, NoFallback } from '@/ui/lazy-component';
import { openSenderChat } from '../actions/open-sender';
import { useChatState, useChatView } from '../chat-view';
import { openChannel, openMessageLink, openProfile } from '../text/open-link';
import { findPreviewLink } from '../text/preview-link';
import { LinkPreviewCard } from './link-preview-card';

const ProfileLinkCard = lazyComponent(
  async () => (await import('./profile-link-card')).ProfileLinkCard,
  NoFallback,
);

interface LinkCardProps {
  /** Markup. */
  text: string;
  ownSide: boolean;
  /** Notices do not preview web pages. */
  onlyProfiles?: boolean;
}

/** Previews the first link of a text. */
export function LinkCard({ text, ownSide, onlyProfiles }: LinkCardProps) {
  const view = useChatView();
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  const link = findPreviewLink(text);
  if (!link) return null;
  if ('username' in link) return <ProfileCard username={link.username} ownSide={ownSide} />;
  if (onlyProfiles) return null;
  const open = (url: string) => openMessageLink(url, view.chatId);
  return <LinkPreviewCard url={link.page} own={ownSide} disabled={isSelecting} onOpen={open} />;
}

interface ProfileCardProps {
  username: string;
  ownSide: boolean;
  writeLabel?: string;
}

/** A card for the person, bot or channel with this username. */
export function ProfileCard({ username, ownSide, writeLabel }: ProfileCardProps) {
  const view = useChatView();
  const isSelecting = useChatState((state) => state.selectedIds !== null);
  return (
    <ProfileLinkCard
      username={username}
      own={ownSide}
      writeLabel={writeLabel}
      disabled={isSelecting}
      onPress={({ id }) => openProfile(id)}
      onWrite={({ id }) => {
        if (id !== ownUserId()) void openSenderChat(view, id);
      }}
      onOpenChannel={(name, { id }) => void openChannel(name, id)}
    />
  );
}
