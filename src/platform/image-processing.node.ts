import type { ImageArea, ImageDimensions, ImageEncodeOptions, ImageFile, ImageLayers } from './image-types';

/** Tests cannot process images. */
const fail = async (): Promise<never> => {
  throw new Error('images cannot be processed in tests');
};

export const getImageSize: (uri: string) => Promise<ImageDimensions> = fail;
export const openForEditing: (uri: string) => Promise<ImageFile> = fail;
export const encodeImage: (uri: string, options: ImageEncodeOptions) => Promise<ImageFile> = fail;
export const encodeImageAsBase64 = async (
  _uri: string,
  _options: ImageEncodeOptions,
): Promise<string | null> => null;
export const encodeSquareAsBase64 = async (_uri: string, _side: number): Promise<string | null> => null;
export const encodeAreaAsBase64: (
  uri: string,
  area: ImageArea,
  outputs: ImageEncodeOptions[],
) => Promise<string[]> = fail;
export const cropImage: (uri: string, area: ImageArea) => Promise<ImageFile> = fail;
export const rotateImage: (uri: string) => Promise<ImageFile> = fail;
export const blurImage: (uri: string, size: ImageDimensions) => Promise<string> = fail;
export const renderEditedImage: (
  source: ImageFile,
  size: ImageDimensions,
  layers: ImageLayers,
) => Promise<ImageFile> = fail;
export const saveBase64Png: (base64: string) => Promise<ImageFile> = fail;
export function deleteImage(_uri: string) {}
