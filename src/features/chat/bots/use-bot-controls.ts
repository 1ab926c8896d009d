import { useState } from 'react';
import { isMouseDevice } from '@/ui/pointer';
import { useChatState } from '../chat-view';
import type { OfferedCommand } from '../people/bot-commands';
import { botOf, useBotCommands, useBotOfChat } from '../people/use-chat-bots';
import { useReplyKeyboard } from './reply-keyboard';

const NO_COMMANDS: OfferedCommand[] = [];

/** Label of the button for a bot's mini app if the bot does not name it. */
export const DEFAULT_APP_LABEL = 'Открыть';

/** Whether the user opened or closed the keyboard of one message. The next one opens automatically. */
interface ReplyKeyboardOverride {
  key: string;
  open: boolean;
}

/** Returns what a bot adds to the composer. `isTyping`: the on-screen keyboard replaces the bot's. */
export function useBotControls(isTyping: boolean) {
  const isBotChat = useChatState(({ detail }) => botOf(detail) !== null);
  const commands = useBotCommands();
  const menuButton = useBotOfChat()?.menuButton;
  const keyboard = useReplyKeyboard();
  const [override, setOverride] = useState<ReplyKeyboardOverride | null>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const isKeyboardOpen = keyboard !== null && (override?.key !== keyboard.key || override.open);
  const setKeyboardOpen = (open: boolean) => {
    if (keyboard) setOverride({ key: keyboard.key, open });
  };
  return {
    commands: isBotChat ? commands : NO_COMMANDS,
    /** Label of the button that opens the bot's mini app. */
    menuAppText: menuButton?.type === 'web_app' ? menuButton.text.trim() || DEFAULT_APP_LABEL : null,
    keyboard,
    isKeyboardShown: isKeyboardOpen && !isTyping && !isMenuOpen,
    setKeyboardOpen,
    isMenuOpen,
    setMenuOpen(open: boolean) {
      if (open) setKeyboardOpen(false);
      setMenuOpen(open);
    },
    /** Called when the input is focused. */
    closePanels() {
      setMenuOpen(false);
      if (!isMouseDevice()) setKeyboardOpen(false);
    },
  };
}

export type BotControls = ReturnType<typeof useBotControls>;
