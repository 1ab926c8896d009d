/** Also in workers, which know nothing of the page. */
export const letDraw = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));
