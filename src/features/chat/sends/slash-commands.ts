/** What the owner of a space can do in its notices. */
export const SYSTEM_STREAM_SLASH_COMMANDS = [
  { name: 'noty', description: 'Отправить уведомление всем участникам пространства' },
] as const;

/** The commands that the text begins to name. */
export function matchSlashCommands(text: string) {
  if (!text.startsWith('/')) return [];
  const begun = text.slice(1).toLowerCase();
  return SYSTEM_STREAM_SLASH_COMMANDS.filter(({ name }) => name.startsWith(begun));
}

/** What is announced with or without the command before it; empty when nothing follows that. */
export const announcementOf = (text: string): string => text.trim().replace(/^\/noty(\s+|$)/i, '');
