/** The text inside a QR code that signs another device in: the prefix and the server's token. */
const PREFIX = 'kestrup://qr-login?t=';
const TOKEN = /^[A-Za-z0-9_-]{16,200}$/;

export function buildQrLoginPayload(token: string): string {
  return PREFIX + token;
}

/** The token, or null when the text is no such payload. */
export function parseQrLoginPayload(text: string): string | null {
  const payload = text.trim();
  if (!payload.startsWith(PREFIX)) return null;
  const token = payload.slice(PREFIX.length);
  return TOKEN.test(token) ? token : null;
}
