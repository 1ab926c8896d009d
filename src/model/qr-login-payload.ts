/** The content of a QR code that signs in another device: the prefix and the server's token. */
const PREFIX = 'kestrup://qr-login?t=';
const TOKEN = /^[A-Za-z0-9_-]{16,200}$/;

export function buildQrLoginPayload(token: string): string {
  return PREFIX + token;
}

/** Returns the token, or null if the text is not such a payload. */
export function parseQrLoginPayload(text: string): string | null {
  const payload = text.trim();
  if (!payload.startsWith(PREFIX)) return null;
  const token = payload.slice(PREFIX.length);
  return TOKEN.test(token) ? token : null;
}
