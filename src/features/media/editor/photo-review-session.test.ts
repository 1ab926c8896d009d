import { beforeEach, expect, test, vi } from 'vitest';
import type { ImageDimensions, ImageLayers } from '@/platform/image-types';
import { useAppAlertStore } from '@/store/alert-store';
import { FILTERS } from './filters';
import { createPhotoReviewSession } from './photo-review-session';

const SIZE = { width: 4000, height: 3000 };
let rendering = Promise.resolve();
const deleteImage = vi.fn();

vi.mock('@/platform/image-processing', () => ({
  getImageSize: async (uri: string) => {
    if (uri === 'broken') throw new Error('not an image');
    return SIZE;
  },
  renderEditedImage: async ({ uri }: { uri: string }, size: ImageDimensions, { matrix }: ImageLayers) => {
    await rendering;
    return { uri: `${uri} ${FILTERS.find((filter) => filter.matrix === matrix)?.key}`, ...size };
  },
  deleteImage: (uri: string) => deleteImage(uri),
}));

const findFilter = (key: string) => FILTERS.find((candidate) => candidate.key === key)!;

async function openReview(uri = 'photo') {
  const review = createPhotoReviewSession(uri);
  await review.measure();
  return {
    ...review,
    async apply(key: string) {
      review.openFilters();
      review.selectFilter(findFilter(key));
      await review.applyFilter();
    },
  };
}

beforeEach(() => {
  rendering = Promise.resolve();
  deleteImage.mockClear();
});

/** Returns the red, green and blue of a white pixel. */
const filterWhite = (key: string) => {
  const matrix = findFilter(key).matrix!;
  return [0, 5, 10].map((row) => {
    const [red, green, blue, , offset] = matrix.slice(row) as [number, number, number, number, number];
    return Math.min(1, red + green + blue + offset);
  });
};

test.each([
  ['bright', [1, 1, 1]],
  ['mono', [1, 1, 1]],
  ['cold', [0.9146, 1, 1]],
  ['chrome', [1, 1, 1]],
  ['film', [1, 1, 0.9486]],
])('the filter "%s" turns white into %j', (key, expected) => {
  expect(filterWhite(key)).toEqual(expected.map((value) => expect.closeTo(value, 3)));
});

test('a filter scales and shifts each colour before it mixes them', () => {
  const [red, green, blue] = findFilter('cold').matrix!;
  expect([red, green, blue]).toEqual([0.793755, 0.10725, 0.012096].map((part) => expect.closeTo(part, 5)));
  expect(findFilter('film').matrix!.slice(0, 5)).toEqual(
    [0.693044, 0.236852, 0.058212, 0, 0.1010565].map((part) => expect.closeTo(part, 5)),
  );
});

test('filters add up, and only the last file is kept', async () => {
  const { apply, attach, dispose, store } = await openReview();
  await apply('none');
  expect(store.getState()).toMatchObject({ isFilterPanelOpen: false, image: { uri: 'photo' } });
  await apply('mono');
  await apply('bright');
  const onAttach = vi.fn();
  attach(onAttach);
  dispose();
  expect(onAttach).toHaveBeenCalledWith({ uri: 'photo mono bright', width: 2560, height: 1920 });
  expect(deleteImage.mock.calls).toEqual([['photo mono']]);
});

test('leaving while a filter is being applied keeps the photo as it was', async () => {
  const { apply, closeFilters, dispose, store } = await openReview();
  const applying = apply('mono');
  closeFilters();
  await applying;
  expect(store.getState()).toMatchObject({
    isFilterPanelOpen: false,
    isApplying: false,
    image: { uri: 'photo' },
  });
  dispose();
  expect(deleteImage).toHaveBeenCalledWith('photo mono');
});

test('a failed filter is reported, and can be tried again', async () => {
  const { apply, store } = await openReview('broken');
  expect(store.getState().image).toEqual({ uri: 'broken', width: 1080, height: 1440 });
  rendering = Promise.reject(new Error('no memory'));
  await apply('film');
  expect(store.getState()).toMatchObject({
    isFilterPanelOpen: true,
    isApplying: false,
    filter: { key: 'film' },
  });
  expect(useAppAlertStore.getState()).toMatchObject({ queue: [{ title: 'Не удалось применить фильтр' }] });
});
