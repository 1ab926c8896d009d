import { createAccountStore } from '@/core/account-store';
import { prepareInAdvance } from '@/features/media/picking/prepare';
import { retainStagedFiles } from '@/features/media/picking/retained-files';
import { addStagedFiles, type StagedAttachment } from '@/features/media/picking/staged-files';
import type { Poll } from '@/model/contents/poll';
import type { FeedItem } from '@/model/types/feed';
import { useFeedStore } from '@/store/feed-store';
import { useSpacesStore } from '@/store/spaces-store';

export interface DraftPoll {
  poll: Poll;
  /** In the order of the options that have an image. */
  images: StagedAttachment[];
}

/** What is attached to the next post. */
interface PostAttachments {
  staged: StagedAttachment[];
  poll: DraftPoll | null;
}

/** Everything that one tap on "send" includes. */
export interface FeedDraft extends PostAttachments {
  /** See `getDraftKey`. */
  key: string;
  text: string;
}

interface FeedDraftState extends PostAttachments {
  /** Texts by `getDraftKey`. */
  drafts: Readonly<Record<string, string>>;
  /** Drafts that are being sent. */
  sending: Readonly<Record<string, true>>;
  write(key: string, text: string): void;
  stage(files: StagedAttachment[]): void;
  unstage(file: StagedAttachment): void;
  setPoll(poll: DraftPoll | null): void;
  setSending(key: string, isSending: boolean): void;
  /** Removes what has been sent. Anything written or attached since stays. */
  removeSent(sent: Partial<FeedDraft> & Pick<FeedDraft, 'key'>): void;
}

/** Posts share one draft; replies have one per entry. */
const getDraftKey = (target: FeedItem | null): string => target?.messageId ?? 'post';

function omitKey<Value>(record: Readonly<Record<string, Value>>, key: string) {
  const { [key]: _removed, ...others } = record;
  return others;
}

function removeSentText(text: string, sentText: string): string {
  // Only the poll has been sent so far. The text must stay unchanged, so that `indexOf` finds it once it has
  // been sent, too.
  if (!sentText) return text;
  const start = text.indexOf(sentText);
  return start < 0 ? text : (text.slice(0, start) + text.slice(start + sentText.length)).trimStart();
}

/**
 * What is being written in the feed, for as long as the app runs. Shared by all composers, because resizing
 * the window can switch to a different one.
 */
export const useFeedDraftStore = createAccountStore<FeedDraftState>(
  (set, get) => {
    const changePost = (change: (post: PostAttachments) => Partial<PostAttachments>) => {
      set(change);
      const { staged, poll } = get();
      retainStagedFiles('feed', [...staged, ...(poll?.images ?? [])]);
    };
    return {
      drafts: {},
      staged: [],
      poll: null,
      sending: {},
      write: (key, text) =>
        set(({ drafts }) => ({ drafts: text ? { ...drafts, [key]: text } : omitKey(drafts, key) })),
      stage(files) {
        if (files.length === 0) return;
        changePost(({ staged }) => ({ staged: addStagedFiles(staged, files) }));
        prepareInAdvance(get().staged);
      },
      unstage: (file) => changePost(({ staged }) => ({ staged: staged.filter((other) => other !== file) })),
      setPoll: (poll) => changePost(() => ({ poll })),
      setSending: (key, isSending) =>
        set(({ sending }) => ({ sending: isSending ? { ...sending, [key]: true } : omitKey(sending, key) })),
      removeSent({ key, text: sentText = '', staged: sentFiles = [], poll: sentPoll = null }) {
        const { drafts, write } = get();
        write(key, removeSentText(drafts[key] ?? '', sentText));
        changePost(({ staged, poll }) => ({
          staged: staged.filter((file) => !sentFiles.includes(file)),
          poll: poll === sentPoll ? null : poll,
        }));
      },
    };
  },
  {
    restoreAfterDecoyMode: ['drafts', 'staged', 'poll'],
    restoreAfterReload: { name: 'feed-drafts', fields: ['drafts'] },
  },
);

/** Files and polls belong to posts; a reply is only text. */
export function getFeedDraft(
  target: FeedItem | null,
  { drafts, staged, poll }: Pick<FeedDraftState, 'drafts' | 'staged' | 'poll'>,
): FeedDraft {
  const key = getDraftKey(target);
  const text = drafts[key] ?? '';
  return target ? { key, text, staged: [], poll: null } : { key, text, staged, poll };
}

export const hasContent = ({ text, staged, poll }: FeedDraft): boolean =>
  text.trim() !== '' || staged.length > 0 || poll !== null;

/**
 * Discards a post started for the members of a space when the user loses access to the space. Otherwise the
 * post would be addressed to all contacts.
 */
useFeedStore.subscribe(({ activeSpaceId }, { activeSpaceId: previousId }) => {
  if (!previousId || activeSpaceId) return;
  const { spaces } = useSpacesStore.getState();
  if (spaces.length === 0) return; // signed out, or in decoy mode
  if (spaces.some(({ id }) => id === previousId)) return;
  const state = useFeedDraftStore.getState();
  state.removeSent(getFeedDraft(null, state));
});
