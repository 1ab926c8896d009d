/** Also works in workers, which know nothing about the page. */
export const yieldToRender = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));
