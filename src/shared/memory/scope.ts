/** The memory scope while nobody is signed in. Every other scope is a user id. */
export const MEMORY_LOCAL_SCOPE = 'signed-out'
