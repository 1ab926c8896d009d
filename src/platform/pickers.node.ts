import type { PickedFile } from './pickers-types';

/** Nothing is ever picked in a test. */
export const pickDocuments = async (): Promise<PickedFile[]> => [];
export const pickPictures = async (_atMost: number): Promise<PickedFile[]> => [];
export const pickPicturesAndVideos = async (_atMost: number): Promise<PickedFile[]> => [];
export const pickSquarePicture = async (): Promise<PickedFile | null> => null;
export const pickSound = async (): Promise<PickedFile | null> => null;
