import type { PickedFile } from './pickers-types';

/** Nothing is ever picked in a test. */
export const pickDocuments = async (): Promise<PickedFile[]> => [];
export const pickImages = async (_maxCount: number): Promise<PickedFile[]> => [];
export const pickImagesAndVideos = async (_maxCount: number): Promise<PickedFile[]> => [];
export const pickSquareImage = async (): Promise<PickedFile | null> => null;
export const pickSound = async (): Promise<PickedFile | null> => null;
