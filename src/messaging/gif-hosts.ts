/** The two hosts of the GIF service, separated by a comma. */
const HOSTS: string = process.env.EXPO_PUBLIC_GIF_HOSTS || 'media.gifs.example,static.gifs.example';

export const GIF_HOSTS = HOSTS.split(',').map((host) => host.trim().toLowerCase());
