/** A page cannot know whether the device sends texts at all. */
export const writeSms = async (_phone: string, _text: string): Promise<boolean> => false;
