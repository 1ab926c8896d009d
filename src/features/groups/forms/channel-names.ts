import { settings } from '@/settings';

export const CHANNEL_USERNAME_MIN = 4;
export const CHANNEL_USERNAME_MAX = 32;
export const CHANNEL_USERNAME_HINT = `От ${CHANNEL_USERNAME_MIN} до ${CHANNEL_USERNAME_MAX} символов: латиница, цифры, _ и -`;

const VALID_NAME = new RegExp(`^[a-zA-Z0-9_-]{${CHANNEL_USERNAME_MIN},${CHANNEL_USERNAME_MAX}}$`);

export const isValidChannelUsername = (name: string) => VALID_NAME.test(name);

/** Cleans the text on every change of a name field. */
export const cleanChannelUsernameInput = (text: string) => text.replace(/\s/g, '').replace(/^@+/, '');

export const channelLink = (name: string) => `${settings.shortLinkSite}/@${name}`;

/** Strips the scheme for display. */
export const stripScheme = (link: string) => link.replace(/^https?:\/\//, '');
