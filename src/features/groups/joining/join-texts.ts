/** Invitations know two forms only, also beside 2. */
export const memberCountText = (count: number) => `${count} ${count === 1 ? 'участник' : 'участников'}`;
