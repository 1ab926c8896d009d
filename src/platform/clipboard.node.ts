let content = '';

export async function setClipboard(text: string, _html?: string): Promise<void> {
  content = text;
}

export async function getClipboard(): Promise<string> {
  return content;
}
