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

/** The text of an announcement, empty when there is none yet; null for every other message. */
export function announcementOf(text: string): string | null {
  const command = /^\/noty(?:\s+([\s\S]*))?$/i.exec(text.trim());
  return command ? (command[1] ?? '').trim() : null;
}
