import { Redirect, useLocalSearchParams } from 'expo-router';

/** Shared links to sticker packs lead here. */
export function GetStickersLink() {
  const { packId = '' } = useLocalSearchParams<{ packId?: string }>();
  return <Redirect href={`/stickers/pack/${encodeURIComponent(packId)}`} />;
}
