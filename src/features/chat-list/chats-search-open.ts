/** Set by the chat list while its search is open; tapping the chats tab then closes the search. */
export const chatsSearchOpen = { current: false };
