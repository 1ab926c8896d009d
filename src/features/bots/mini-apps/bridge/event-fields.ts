/** Parses event data from untrusted pages. A field of the wrong type counts as missing. */
import { graphemeStart } from '@/model/graphemes';
import type { MiniAppBottomButton, MiniAppUsersRequest } from '@/model/types/bots';
import type { PopupButton } from './context';
import { miniAppThemeParams } from './theme-params';

export type EventFields = Record<string, unknown>;

const MAX_LABEL_LENGTH = 64;
const MAX_POPUP_BUTTONS = 3;
const MAX_USERS = 100;
const DEFAULT_USERS = 10;
const MAX_EXCLUDED_USERS = 200;

const isRecord = (value: unknown): value is EventFields => typeof value === 'object' && value !== null;
export const asString = (value: unknown): string => (typeof value === 'string' ? value : '');
const asLabel = (value: unknown) => {
  const text = asString(value);
  return text.slice(0, graphemeStart(text, MAX_LABEL_LENGTH));
};

/** On phones the fields arrive as JSON text. */
export function parseEventFields(eventData: unknown): EventFields {
  if (typeof eventData !== 'string') return isRecord(eventData) ? eventData : {};
  try {
    const fields: unknown = JSON.parse(eventData);
    return isRecord(fields) ? fields : {};
  } catch {
    return {};
  }
}

export function parseColor(fields: EventFields, name = 'color'): string | null {
  const color = asString(fields[name]);
  if (/^#[0-9a-f]{6}$/i.test(color)) return color;
  const theme = miniAppThemeParams();
  const key = asString(fields.color_key);
  return Object.hasOwn(theme, key) ? theme[key]! : null;
}

export function parseBottomButton(fields: EventFields, previous: MiniAppBottomButton): MiniAppBottomButton {
  return {
    isVisible: fields.is_visible === true,
    isActive: fields.is_active !== false,
    isProgressVisible: fields.is_progress_visible === true,
    text: asLabel(asString(fields.text).trim()) || previous.text,
    color: parseColor(fields) ?? previous.color,
    textColor: parseColor(fields, 'text_color') ?? previous.textColor,
    position: typeof fields.position === 'string' ? fields.position : previous.position,
  };
}

export function parsePopupButtons({ buttons }: EventFields): PopupButton[] {
  const list: unknown[] = Array.isArray(buttons) && buttons.length > 0 ? buttons : [{ type: 'close' }];
  return list.slice(0, MAX_POPUP_BUTTONS).map((button) => {
    const { id, type, text } = isRecord(button) ? button : {};
    return { id: asString(id), type: typeof type === 'string' ? type : 'default', text: asLabel(text) };
  });
}

export function parseUsersRequest(fields: EventFields): MiniAppUsersRequest {
  const { max_quantity: maxQuantity, exclude_user_ids: excluded } = fields;
  const quantity =
    typeof maxQuantity === 'number' && !Number.isNaN(maxQuantity) ? Math.floor(maxQuantity) : DEFAULT_USERS;
  return {
    maxQuantity: Math.min(Math.max(quantity, 1), MAX_USERS),
    title: asLabel(fields.title),
    buttonText: asLabel(fields.button_text),
    excludeUserIds: Array.isArray(excluded)
      ? excluded.filter((id) => typeof id === 'string').slice(0, MAX_EXCLUDED_USERS)
      : [],
  };
}
