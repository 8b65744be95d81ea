/** No background task waits for the user to sign in. */
export const claimSignInReply = async (_text: string): Promise<boolean> => false
