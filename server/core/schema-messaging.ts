/** Tables of people, contacts, chats, messages and spaces. */
export const MESSAGING_TABLES = `
`;
