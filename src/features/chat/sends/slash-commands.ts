/** Commands for the owner and the admins of a space, in its notices. */
export const SYSTEM_STREAM_SLASH_COMMANDS = [
  { name: 'noty', description: 'Отправить уведомление всем участникам пространства' },
] as const;

/** Returns the commands whose name starts with the text. */
export function matchSlashCommands(text: string) {
  if (!text.startsWith('/')) return [];
  const prefix = text.slice(1).toLowerCase();
  return SYSTEM_STREAM_SLASH_COMMANDS.filter(({ name }) => name.startsWith(prefix));
}

/** Returns the announcement without its command; empty if nothing follows the command. */
export const parseAnnouncement = (text: string): string => text.trim().replace(/^\/noty(\s+|$)/i, '');
