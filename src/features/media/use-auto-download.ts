type AutoDownloadKind = 'photo' | 'video' | 'gif' | 'videoNote';

export function useAutoDownloadAllowed(_kind: AutoDownloadKind): boolean | undefined {
  return undefined;
}
