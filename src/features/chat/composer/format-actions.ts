export type FormatAction =
  | 'bold'
  | 'italic'
  | 'underline'
  | 'strike'
  | 'mono'
  | 'link'
  | 'quote'
  | 'checklist'
  | 'numbered'
  | 'bulleted'
  | 'clear';

export interface FormatActionRow {
  action: FormatAction;
  label: string;
  /** As displayed to the user. */
  shortcut: string;
  /** The physical key, not its letter: on a Russian layout Ctrl+B reports "и". */
  key?: { code: string; shift: boolean };
}

export const FORMAT_ACTIONS: readonly FormatActionRow[] = [
  { action: 'bold', label: 'Жирный', shortcut: 'Ctrl+B', key: { code: 'KeyB', shift: false } },
  { action: 'italic', label: 'Курсив', shortcut: 'Ctrl+I', key: { code: 'KeyI', shift: false } },
  { action: 'underline', label: 'Подчёркнутый', shortcut: 'Ctrl+U', key: { code: 'KeyU', shift: false } },
  { action: 'strike', label: 'Зачёркнутый', shortcut: 'Ctrl+Shift+X', key: { code: 'KeyX', shift: true } },
  { action: 'mono', label: 'Моноширинный', shortcut: 'Ctrl+Shift+M', key: { code: 'KeyM', shift: true } },
  { action: 'link', label: 'Ссылка', shortcut: 'Ctrl+K', key: { code: 'KeyK', shift: false } },
  { action: 'quote', label: 'Цитата', shortcut: 'Ctrl+Shift+.', key: { code: 'Period', shift: true } },
  { action: 'checklist', label: 'Список дел', shortcut: '' },
  { action: 'numbered', label: 'Нумерованный список', shortcut: '' },
  { action: 'bulleted', label: 'Маркированный список', shortcut: '' },
  { action: 'clear', label: 'Обычный', shortcut: 'Ctrl+\\', key: { code: 'Backslash', shift: false } },
];

export function formatActionOfKey(event: { code: string; shiftKey: boolean }): FormatAction | null {
  const row = FORMAT_ACTIONS.find(({ key }) => key?.code === event.code && key.shift === event.shiftKey);
  return row?.action ?? null;
}
