import { useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { getDataTransferFiles } from '@/features/media/picking/data-transfer-files';
import { parseMarkup, serializeMarkup } from '@/model/markup';
import { sliceDoc } from '@/model/markup-render';
import { htmlToDoc } from '@/model/pasted-html';
import { SecureVaultKeys } from '@/session/secure-vault';
import { readThemePref } from '@/store/theme-store';
import { isMouseDevice } from '@/ui/pointer';
import { useTheme } from '@/ui/theme/use-theme';
import { normalizeSelection } from './composer-document';
import { docToHtml } from './doc-to-html';
import { EditableText } from './editable-text';
import { formatActionOfKey } from './format-actions';
import { INPUT_MAX_HEIGHT, INPUT_MIN_HEIGHT, type RichTextInputProps } from './rich-text-input-types';
import './rich-text-input.css';

/** Preserves text copied from this app: HTML supports neither our quotes nor code indentation. */
const MARKUP_MIME_TYPE = 'application/x-kestrup-text';

/** React renders only the element; its content belongs to the browser and to EditableText. */
export function RichTextInput({
  document: message,
  placeholder,
  isCovered,
  onFocusChange,
  onFormat,
  onSubmit,
  onPasteFiles,
  ref,
}: RichTextInputProps) {
  const { colors } = useTheme();
  const element = useRef<HTMLDivElement>(null);
  const editable = useRef<EditableText>(null);
  const composing = useRef(false);

  const hasFocus = () => document.activeElement === element.current;

  const updatePlaceholder = () => {
    if (element.current) element.current.dataset.empty = String(message.doc.text === '');
  };

  /** Renders the document, and sets the selection where ours takes precedence over the browser's. */
  const render = useEffectEvent((forceSelection: boolean) => {
    const input = editable.current;
    const box = element.current;
    if (!input || !box) return;
    composing.current = false; // browsers do not report the end of a composition whose word was removed
    const hasChanged = input.render(message.doc);
    updatePlaceholder();
    if (hasFocus() && (hasChanged || forceSelection)) input.writeSelection(message.selection);
  });

  useLayoutEffect(() => {
    if (!element.current) return;
    editable.current = new EditableText(element.current);
    render(/* forceSelection */ false);
    return message.subscribe(({ selectionMoved, interruptsComposition }) => {
      if (!composing.current || interruptsComposition) render(selectionMoved);
    });
  }, [message]);

  const readElement = useEffectEvent(() => {
    const input = editable.current;
    if (!input) return;
    const caret = input.readSelection();
    message.changeText(input.readText(), caret?.end);
    if (composing.current) updatePlaceholder();
    else render(/* forceSelection */ false);
  });

  /** Browsers report caret moves late: callers that need the current selection read it first. */
  const readSelection = useEffectEvent(() => {
    if (!hasFocus()) return; // re-rendering moves the selection of an unfocused field
    const selection = editable.current?.readSelection();
    if (selection) message.select(selection);
  });

  const insertLineFeed = useEffectEvent(() => {
    const { start, end } = normalizeSelection(message.selection);
    const { text } = message.doc;
    message.changeText(`${text.slice(0, start)}\n${text.slice(end)}`, start + 1);
    render(/* forceSelection */ true);
  });

  const beforeInput = useEffectEvent((event: InputEvent) => {
    const { inputType } = event;
    if (!event.isComposing) readSelection(); // otherwise, the word being composed is selected
    if (inputType === 'historyUndo' || inputType === 'historyRedo') {
      event.preventDefault();
      if (inputType === 'historyUndo') message.undo();
      else message.redo();
    } else if (inputType === 'insertParagraph' || inputType === 'insertLineBreak') {
      // The browser would insert two line feeds at the end of the text.
      event.preventDefault();
      insertLineFeed();
    }
  });

  const keyDown = useEffectEvent((event: KeyboardEvent) => {
    // Safari reports the key that ends a composition as 229, without `isComposing`.
    if (event.isComposing || event.keyCode === 229) return;
    const isShortcut = event.ctrlKey || event.metaKey;
    if (isShortcut) readSelection();
    if (event.key === 'Enter' && isSendKey(event)) {
      event.preventDefault();
      onSubmit();
    } else if (isShortcut && getLetter(event) === 'z') {
      event.preventDefault();
      if (event.shiftKey) message.redo();
      else message.undo();
    } else if (isShortcut && getLetter(event) === 'y') {
      event.preventDefault();
      message.redo();
    } else if (isShortcut) {
      const action = formatActionOfKey(event);
      if (!action) return;
      event.preventDefault();
      onFormat(action);
    }
  });

  const copyOrCut = useEffectEvent((event: ClipboardEvent) => {
    readSelection();
    const { start, end } = normalizeSelection(message.selection);
    if (start === end || !event.clipboardData) return;
    event.preventDefault();
    const part = sliceDoc(message.doc, start, end);
    event.clipboardData.setData('text/plain', part.text);
    event.clipboardData.setData('text/html', docToHtml(part));
    event.clipboardData.setData(MARKUP_MIME_TYPE, serializeMarkup(part));
    if (event.type === 'cut') message.insertText('');
  });

  const paste = useEffectEvent((event: ClipboardEvent) => {
    const data = event.clipboardData;
    if (!data) return;
    event.preventDefault();
    readSelection();
    const markup = data.getData(MARKUP_MIME_TYPE);
    if (markup) return message.insert(parseMarkup(markup));
    const text = data.getData('text/plain').replaceAll('\r\n', '\n');
    // Spreadsheets add an image of the cells to their text, and some systems add the file names to files.
    const fileNames = [...data.files].map(({ name }) => name);
    const isOnlyFileNames = text.split(/[\r\n]+/).every((line) => !line || fileNames.includes(line));
    if (fileNames.length > 0 && isOnlyFileNames) return onPasteFiles(getDataTransferFiles(data));
    const html = data.getData('text/html');
    if (html) {
      const fragment = htmlToDoc(new DOMParser().parseFromString(html, 'text/html').body, text);
      // Without formatting, the plain text is better: it keeps its white space.
      if (fragment.spans.length > 0) return message.insert(fragment);
    }
    if (!text) return;
    const { start, end } = normalizeSelection(message.selection);
    const oldText = message.doc.text;
    message.changeText(oldText.slice(0, start) + text + oldText.slice(end), start + text.length);
    render(/* forceSelection */ true);
  });

  useEffect(() => {
    const box = element.current;
    if (!box) return;
    const controller = new AbortController();
    const { signal } = controller;
    const startComposing = () => {
      composing.current = true;
      readSelection();
    };
    const stopComposing = () => {
      readSelection(); // the caret may have moved although the text is the same
      composing.current = false; // only now: rendering would undo changes that Firefox has not reported yet
      readElement();
    };
    box.addEventListener('beforeinput', (event) => beforeInput(event), { signal });
    const readInput = (event: Event) => {
      composing.current = (event as InputEvent).isComposing;
      readElement();
    };
    box.addEventListener('input', readInput, { signal });
    box.addEventListener('keydown', (event) => keyDown(event), { signal });
    box.addEventListener('compositionstart', startComposing, { signal });
    box.addEventListener('compositionend', stopComposing, { signal });
    box.addEventListener('copy', (event) => copyOrCut(event), { signal });
    box.addEventListener('cut', (event) => copyOrCut(event), { signal });
    box.addEventListener('paste', (event) => paste(event), { signal });
    document.addEventListener('selectionchange', () => readSelection(), { signal });
    return () => controller.abort();
  }, []);

  useImperativeHandle(ref, () => ({
    focus: () => {
      element.current?.focus({ preventScroll: true });
      editable.current?.writeSelection(message.selection);
    },
    blur: () => element.current?.blur(),
  }));

  return (
    // biome-ignore lint/a11y/useSemanticElements: a text area cannot display formatting
    <div
      ref={element}
      className="composer-input"
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      role="textbox"
      aria-multiline="true"
      aria-label={placeholder}
      data-placeholder={placeholder}
      tabIndex={isCovered ? -1 : 0}
      aria-hidden={isCovered}
      style={
        {
          minHeight: INPUT_MIN_HEIGHT,
          maxHeight: INPUT_MAX_HEIGHT,
          color: colors.text,
          '--hint': colors.textSecondary,
          '--link': colors.accent,
          '--fill': colors.fillSubtle,
        } as React.CSSProperties
      }
      onFocus={() => onFocusChange(true)}
      onBlur={() => onFocusChange(false)}
    />
  );
}

/** German keyboards swap Z and Y. Layouts without Latin letters only have key positions. */
const getLetter = ({ key, code }: KeyboardEvent) =>
  (/^[a-z]$/i.test(key) ? key : code.replace('Key', '')).toLowerCase();

/** On a device with a keyboard, Enter sends, or Ctrl+Enter if the user has chosen that. */
function isSendKey(event: KeyboardEvent): boolean {
  if (readThemePref(SecureVaultKeys.sendKey) === 'ctrl-enter') return event.ctrlKey || event.metaKey;
  return isMouseDevice() && !event.shiftKey && !event.altKey;
}
