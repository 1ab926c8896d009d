/** A gallery with a few photos and one video. The newest photo cannot be read. */

const unreadablePhoto = { id: '5', mediaType: 'image' };
const clip = { id: '4', mediaType: 'video', filename: 'clip.mp4', uri: 'file:///4.mp4', duration: 65_000 };
const photos = ['3', '2', '1'].map((id) => ({
  id,
  mediaType: 'image',
  filename: `${id}.jpg`,
  uri: `file:///${id}.jpg`,
  duration: null,
}));
const assets = [unreadablePhoto, clip, ...photos].map((info) => ({ width: 40, height: 30, ...info }));

class Asset {
  constructor(readonly id: string) {}
  async getInfo() {
    if (this.id === unreadablePhoto.id) throw new Error('damaged');
    return assets.find(({ id }) => id === this.id);
  }
}

class Query {
  private start = 0;
  private count = assets.length;
  within() {}
  orderBy() {}
  offset(start: number) {
    this.start = start;
  }
  limit(count: number) {
    this.count = count;
  }
  exe = async () => assets.slice(this.start, this.start + this.count);
}

const grantPermission = async () => ({ granted: true });

export const ExpoMediaLibraryNext = {
  Asset,
  Query,
  Album: class {},
  getPermissionsAsync: grantPermission,
  requestPermissionsAsync: grantPermission,
};
