/** A page cannot know whether the device can send text messages. */
export const composeSms = async (_phone: string, _text: string): Promise<boolean> => false;
