/** Under this name the files, answers and views of chats are kept. */
export const CHAT_COMPONENT = 'zqaModChat';
