/** Why a page couldn't be read, in the user's words and without a full stop. */
export class UnreadablePage extends Error {}
