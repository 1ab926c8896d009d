import { pluralizeFiles } from '@/model/contents/attachments';
import { useChatState, useChatView } from '../chat-view';
import { openAttachments } from '../sends/attach-media';
import { acceptsFiles } from '../sends/staging';
import { ComposerHeader } from './composer-header';

export function ReplyBar() {
  const view = useChatView();
  const target = useChatState((state) => state.replyTarget);
  if (!target) return null;
  return (
    <ComposerHeader
      icon="corner-up-left"
      title={target.quoted ? `Ответ на цитату ${target.label}` : target.label}
      text={target.preview}
      closeLabel="Не отвечать"
      onClose={() => view.store.setState({ replyTarget: null })}
    />
  );
}

export function EditBanner() {
  const view = useChatView();
  const canAttach = useChatState(acceptsFiles);
  const addedCount = useChatState(({ editTarget }) => editTarget?.staged.length ?? 0);
  return (
    <ComposerHeader
      icon="edit-2"
      title="Редактирование"
      {...(canAttach && {
        text:
          addedCount > 0
            ? `Добавлено: ${addedCount} ${pluralizeFiles(addedCount)}`
            : 'Нажмите, чтобы добавить медиа',
        onPressText: () => openAttachments(view),
      })}
      closeLabel="Отменить редактирование"
      onClose={() => view.store.setState({ editTarget: null, errorLine: null })}
    />
  );
}
